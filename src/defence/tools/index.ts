// Modules of this folder that no other module imports.
import './carpentry';
import './market';
import './hands/resting';
import './smith';

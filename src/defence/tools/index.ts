// The door of this folder: its rooms that nobody else names.
import './carpentry';
import './market';
import './hands/hands';
import './smith';

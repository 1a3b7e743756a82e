// Modules of this folder that no other module imports.
import './poses';
import './strength';
import './strokes';

// The rooms here that no other names.
import './poses';
import './strength';
import './strokes';

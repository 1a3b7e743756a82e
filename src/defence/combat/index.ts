// Loads the modules that add the player's sword fight to the game, and the growing strength of the haunts (creatures
// that attack the farm at night).
import './poses';
import './strength';
import './strokes';

// Loads the modules that add the player's sword fight to the game. No other module imports them.
import './poses';
import './strength';
import './strokes';

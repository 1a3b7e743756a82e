// Loads the modules that add the farm's fence to the game. No other module imports them.
import './aim';
import './frame-step';
import './haunts';
import './icons';
import './move-to-new-land';
import './tasks';

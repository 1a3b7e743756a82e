// Loads the modules that add the farm's fence to the game.
import './aim'; // clicks and the Use action on a piece of fence
import './frame-step';
import './haunts';
import './icons';
import './move-to-new-land';
import './tasks';

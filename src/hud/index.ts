// The interface over the world: minimap and map, notebook, strip of friends, the mode for moving buildings, and levels.
//
// Importing these modules runs their code, which adds panels, buttons and per-frame steps to the game. They import the
// other modules of this folder.
import './group/strip';
import './level/new-levels';
import './map/minimap';
import './move/move';
import './notebook/notebook';
import './notebook/notice';

// The interface over the world: minimap and map, notebook, strip of friends, moving things, levels.
//
// Imports the modules that register themselves: nothing else imports some of them, and the others have to be loaded at
// the start.
import './group/strip';
import './level/new-levels';
import './map/minimap';
import './move/move';
import './notebook/notebook';
import './notebook/notice';

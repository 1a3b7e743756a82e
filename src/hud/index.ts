// What guides over the world: minimap and map, notebook, strip of friends, moving things, levels.
//
// This door names the rooms that no other names, and those that upper floors must find here.
import './group/strip';
import './level/watch';
import './map/minimap';
import './move/move';
import './notebook/notebook';
import './notebook/notice';

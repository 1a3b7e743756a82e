// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './group/strip';
import './level/watch';
import './map/minimap';
import './move/move';
import './notebook/notebook';
import './notebook/notice';

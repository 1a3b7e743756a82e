// The door of this floor: each of its folders names its own rooms.
import './tools';
import './fence';
import './combat';
import './traps';
import './visitors';
import './guard';

// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './area';
import './gather/felling';
import './gather/fish';
import './gather/gems';
import './tunnel/chapter';
import './tunnel/window';
import './village/board';
import './village/marks';
import './village/talk';

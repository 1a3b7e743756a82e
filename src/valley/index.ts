// The tunnel through the mountain, the valley behind it and its village.
//
// This door names the rooms that no other names, and those that upper floors must find here.
import './area';
import './gather/felling';
import './gather/fish';
import './gather/gems';
import './tunnel/chapter';
import './tunnel/window';
import './village/board';
import './village/marks';
import './village/talk';

// The tunnel through the mountain, the valley behind it and its village.
//
// This entry module imports all modules that no other module imports, and those that upper layers need without
// importing them.
import './area';
import './gather/felling';
import './gather/fish';
import './gather/gems';
import './tunnel/mission';
import './tunnel/cost-panel';
import './village/board';
import './village/marks';
import './village/talk';

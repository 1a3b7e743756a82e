// The tunnel through the mountain, the valley behind it and its village.
//
// This index imports the modules that nothing else imports, and those that upper layers need to find here.
import './area';
import './gather/felling';
import './gather/fish';
import './gather/gems';
import './tunnel/mission';
import './tunnel/cost-panel';
import './village/board';
import './village/marks';
import './village/talk';

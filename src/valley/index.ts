// The tunnel through the mountain, the valley behind it and its village.
//
// Importing these modules runs their code, which adds the valley to the game. They import the folder's other
// modules.
import './area';
import './gather/felling';
import './gather/fish';
import './gather/gems';
import './tunnel/mission';
import './tunnel/cost-panel';
import './village/board';
import './village/marks';
import './village/talk';

// Breeding: males and young animals, the hatchery, overcrowded houses, and the slaughterhouse.
//
// Loads the modules that add this to the game.
import './saved';
import './dawn';
import './status';
import './trade';
import './trough';
import './market';
import './hatchery/building';
import './looks/appearance';
import './following'; // young animals follow their mothers
import './panel/panel';
import './slaughter/building';
import './slaughter/screen';
import './slaughter/signs';
import './crowded/card';

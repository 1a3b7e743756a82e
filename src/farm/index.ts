// Game rules of the farm: time, beds, the player, buildings, animals, haunts, workers. No panels.
//
// These imports run modules that register things, such as kinds of spots, even if nothing else imports the module.
import './building/works';
import './building/upgrades';
import './building/fixtures';
import './field-work';
import './animals/walking';
import './haunts/queen';
import './haunts/icons';
import './interior/renovation';
import './interior/room';
import './interior/doorway';
import './icons';

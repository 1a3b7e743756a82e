// Game rules of the farm: time, beds, the player, buildings, animals, haunts, workers. No panels.
//
// These imports load the modules that no other module imports, and those that upper layers rely on.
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

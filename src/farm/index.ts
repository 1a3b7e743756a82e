// Game rules of the farm: time, beds, the player, buildings, animals, haunts (night creatures), workers. No panels.
//
// These modules register things when they are loaded, such as what the player can use. Some are imported only here.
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

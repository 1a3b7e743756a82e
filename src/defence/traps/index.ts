// The kinds of traps, in the order in which the catalogue shows them.
import './stakes';
import './net';
import './pit';
import './salt';
import './horseshoe';

// Updates the traps in every frame.
import './traps';

// The crossbow turret, and the panel in which the player loads and upgrades it.
import './turret-panel';

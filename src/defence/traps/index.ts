// The kinds of traps, in the order in which the catalogue shows them.
import './stakes';
import './net';
import './pit';
import './salt';
import './horseshoe';

// Updates the traps in every frame, and adds the crossbow turret.
import './traps';
import './turret-panel';

// The kinds of traps, in the order in which the catalogue shows them.
import './stakes';
import './net';
import './pit';
import './salt';
import './horseshoe';

// Modules of this folder that no other module imports.
import './traps';
import './turret-panel';

// The kinds of traps, in the order of the catalogue.
import './stakes';
import './net';
import './pit';
import './salt';
import './horseshoe';

// The rooms here that no other names.
import './traps';
import './besta-panel';

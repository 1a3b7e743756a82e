// Defence of the farm at night: fence, weapons, traps, watchmen and dogs, and the creatures that attack. This module
// imports the folders that no other module imports, and those that upper layers need to have been loaded from here.
import './tools';
import './fence';
import './combat';
import './traps';
import './visitors';
import './guard';

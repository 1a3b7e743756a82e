// Defence of the farm at night: fence, weapons, traps, watchmen and dogs, and the creatures that attack. This module
// loads all folders of the layer.
import './tools';
import './fence';
import './combat';
import './traps';
import './visitors';
import './guard';

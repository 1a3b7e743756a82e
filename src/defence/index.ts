// Loads everything about the farm's defence: tools and their repair, the fence, the sword, traps, dangerous visitors,
// guard dogs and watchmen.
import './tools';
import './fence';
import './combat';
import './visitors';
import './traps'; // after the Saci, whose own pose would undo that haunts sink into a trap
import './guard';

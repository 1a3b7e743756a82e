// What keeps the farm through the night: fence, sword, traps, watchmen, dogs, and who comes for it.
//
// This door names the rooms that no other names, and those that upper floors must find here.
import './tools';
import './fence';
import './combat';
import './traps';
import './visitors';
import './guard';

// The story and its people: the chain of missions, the port's orders, and the marks that lead the player.
//
// Loads the whole layer: the modules that aren't listed here are imported by those that are.
import './chain/chain.words';
import './chain/port-missions';
import './chain/island-missions';
import './chain/port-people';
import './chain/signs';
import './marks/approach';
import './marks/rings';
import './marks/targets';
import './island/chapter';
import './island/pier-sign';
import './island/sea-catch';
import './island/steps';
import './orders/residents.words';
import './orders/in-port';
import './orders/task';
import './pace/announcement';
import './tracker/tracker';
import './saturnino/saturnino.words';
import './saturnino/saturnino';
import './saturnino/errand';

// The story and its people: the chain of missions, the port's orders, and the marks that lead the player.
//
// This index imports the modules that nothing else imports, and those that upper layers need to find here.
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

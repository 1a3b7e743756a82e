// The story and its people: the chain of missions, port orders, who waits for what and where.
//
// This door names the rooms that no other names, and those that upper floors must find here.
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
import './pace/notice';
import './tracker/tracker';
import './saturnino/saturnino.words';
import './saturnino/saturnino';
import './saturnino/errand';

// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './chain/chain.words';
import './chain/port-missions';
import './chain/island-missions';
import './chain/port-people';
import './chain/signs';
import './marks/approach';
import './marks/rings';
import './marks/targets';
import './saturnino/saturnino.words';
import './saturnino/saturnino';
import './saturnino/errand';

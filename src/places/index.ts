// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './forest/area';
import './inner/walk';
import './mine/levels';
import './mine/mining';
import './mine/mouth';
import './mission/old-door';
import './mission/sign';
import './neighbours/marta';
import './neighbours/neighbours';
import './neighbours/panel';
import './neighbours/tonico';
import './port/area';
import './port/shops/selling';
import './port/trips';
import './speech/near';
import './speech/smith';
import './speech/staff';

// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './cove/cove';
import './inner/walk';
import './mine/levels';
import './mine/mining';
import './mine/mouth';
import './neighbours/marta';
import './neighbours/neighbours';
import './neighbours/panel';
import './neighbours/tonico';
import './speech/near';
import './speech/smith';
import './speech/staff';

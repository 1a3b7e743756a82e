// Everything beyond the farm: mine, forest, port, cove, island and neighbours, and the speech of all characters.
//
// This entry module imports all modules that no other module imports, and those that higher layers expect to be loaded.
import './cove/cove';
import './forest/area';
import './inner/walk';
import './mine/levels';
import './mine/mining';
import './mine/entrance';
import './story/old-door';
import './story/mission-box';
import './neighbours/chimney-smoke';
import './neighbours/marta';
import './neighbours/neighbours';
import './neighbours/panel';
import './neighbours/tonico';
import './neighbours/camera';
import './port/area';
import './port/shops/selling';
import './port/trips';
import './speech/conversation-camera';
import './speech/talking';
import './speech/smith';
import './speech/staff';

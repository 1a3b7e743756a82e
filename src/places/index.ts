// Everything beyond the farm: mine, forest, port, cove, island and neighbours, and the speech of all characters.
//
// Importing these modules runs their code, which adds places, people and interaction points to the game. All others
// are imported where they are used.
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

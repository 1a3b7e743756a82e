// Everything beyond the farm: mine, forest, port, cove, island and neighbours, and the speech of all characters.
//
// This entry module imports the modules that nothing else imports, and those that upper layers need to be loaded.
import './cove/cove';
import './forest/area';
import './inner/walk';
import './mine/levels';
import './mine/mining';
import './mine/mouth';
import './story/old-door';
import './story/sign';
import './neighbours/hearth';
import './neighbours/marta';
import './neighbours/neighbours';
import './neighbours/panel';
import './neighbours/tonico';
import './neighbours/view';
import './port/area';
import './port/shops/selling';
import './port/trips';
import './speech/aside';
import './speech/near';
import './speech/smith';
import './speech/staff';

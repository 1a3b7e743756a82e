// The layer `online`: accounts, the farm's copy on the server, shared farms for up to four players, and voice chat.
//
// This list has only the modules that no other module imports, and those that higher layers depend on.
import './account/cloud';
import './coop/acting';
import './coop/news';
import './coop/arranging';
import './coop/haunts';
import './coop/fainting';
import './together/ledger';
import './together/mission';
import './together/chest';
import './together/sleeping';
import './home/online-view';
import './room/messages';
import './together/invites';

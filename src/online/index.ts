// The layer `online`: accounts, the farm's copy on the server, shared farms for up to four players, and voice chat.
//
// Importing these modules runs their code, which adds them to the game. Most of the layer's other modules are imported
// by these.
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

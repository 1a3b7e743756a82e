// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './account/cloud';
import './coop/acting';
import './coop/arranging';
import './coop/creatures';
import './coop/fainting';
import './together/ledger';
import './together/mission';
import './together/chest';
import './together/sleeping';
import './home/entrance';
import './room/messages';
import './together/invites';

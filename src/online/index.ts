// Accounts, the cloud copy, and one farm for four: who runs it, what guests do and see, voices.
//
// This door names the rooms that no other names, and those that upper floors must find here.
import './account/cloud';
import './coop/acting';
import './coop/news';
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

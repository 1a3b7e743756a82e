// The layer `social`: chat, friends, the map of everybody's farms, and visits to other players, with help for them.
//
// Imports the modules that register themselves: nothing else imports some of them, and the others have to be loaded at
// the start.
import './chat/button';
import './friends/panel';
import './help/visitor-actions';
import './help/offers';
import './visit/visit';
import './world/button';

// The layer `social`: chat, friends, the map of everybody's farms, and visits to other players, with help for them.
//
// Importing these modules runs their code, which adds buttons, panels and rules to the game. The layer's other modules
// are imported by these, some only when the player first opens the chat or the map.
import './chat/button';
import './friends/panel';
import './help/visitor-actions';
import './help/offers';
import './visit/visit';
import './world/button';

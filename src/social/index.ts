// Other players: chat, friends, the map of everybody's farms, visits and help there.
//
// This door names the rooms that no other names, and those that upper floors must find here.
import './chat/button';
import './friends/panel';
import './help/hands';
import './help/offers';
import './visit/visit';
import './world/button';

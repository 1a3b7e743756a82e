// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './chat/button';
import './friends/panel';
import './help/hands';
import './help/offers';
import './visit/visit';
import './world/button';

// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './chat/button';
import './friends/panel';
import './help/help';
import './help/offers';
import './world/button';

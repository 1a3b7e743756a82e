// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './windows';
import './letters/letter';
import './letters/messages';
import './rating/rating';

// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './saved';
import './dawn';
import './status';
import './trade';
import './trough';
import './market';
import './hatchery/building';
import './looks/dressing';
import './following';
import './panel/panel';
import './slaughter/building';
import './slaughter/screen';
import './slaughter/plaques';
import './crowded/card';

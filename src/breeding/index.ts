// Animals as a trade: males and young, the hatchery, full houses, the slaughterhouse.
//
// This door names the rooms that no other names, and those that upper floors must find here.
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

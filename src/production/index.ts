// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './away';
import './fishing/fish';
import './fishing/rod';
import './fishing/hands';
import './tasks/tasks';
import './orchard/trees';
import './bees/hives';
import './bees/panel';
import './market/orders';
import './market/board';
import './market/orders-tab';
import './stations/buildings';
import './stations/kitchen-cook';
import './stations/panel';
import './tutorial/course';
import './kitchen';

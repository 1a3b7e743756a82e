// What a farm makes beside its crops: rain, fish, fruit, honey, stations, orders, tasks; the tutorial.
//
// This door names the rooms that no other names, and those that upper floors must find here.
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
import './tutorial/meant';
import './kitchen';

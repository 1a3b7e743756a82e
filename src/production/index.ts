// The farm's production besides crops: rain, fish, fruit, honey, stations, orders and tasks. Also the tutorial.
//
// Loads the modules that no other module imports, and those that must be loaded before the higher layers
// (the folders from `online` to `main`, in the order of `tools/layers.mjs`).
import './away';
import './fishing/fish';
import './fishing/rod';
import './fishing/controls';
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
import './tutorial/mark-clicks';
import './kitchen';

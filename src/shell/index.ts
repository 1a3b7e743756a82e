// The player's interface: controls, camera, HUD, panels, market, profile and start screen.
//
// Loads the modules that no other module imports, and those that must run before the layers above this one
// (`production` to `main`, in the order of `tools/layers.mjs`).
import './stored-farm';
import './home/updates';
import './market/market';
import './building/build-panel';
import './building/arrange-controls';
import './building/placing-controls';
import './controls/auto-work';
import './controls/use/points';
import './house/site-label';
import './house/house-panel';
import './night/attacked';
import './night/haunts';
import './night/hunting';
import './household/animals';
import './household/buff-bar';
import './household/indoors';
import './household/sleep-question';
import './stove/stove-panel';
import './sound/background';
import './sound/music';
import './sound/music-rows';
import './toast';
import './workers/kitchen-panel';
import './workers/pointing';
import './workers/profile-tile';

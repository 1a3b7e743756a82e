import '../saved/load';
import '../start';
import '../../online/home/entrance';
import '../../shell/go-on';
import { pageOpens } from '../../engine/core/page';
import { makeFarmer } from '../../shell/home/begin';
import { bindHome, renderHome } from '../../shell/home/home';
import { saveOnLeaving } from '../saved/saving';

// A page of the game without its picture, as its tests open many of them.

makeFarmer.replace(() => false);
bindHome();
renderHome();
saveOnLeaving();
pageOpens();

export { game } from '../../engine/core/game';
export { saveGame } from '../../farm/page';
export { acct } from '../../online/account/state';
export { openLogin } from '../../online/home/ways';
export { catchUpPause } from '../../production/away';
export { homeView } from '../../shell/home/home';
export { openAnew } from '../../shell/profile/profile-panel';
export { farm, player } from './farm';

// What changes from day to day: gifts, the week's event, fairs, Christmas, shop, letters, notices.
//
// Loads the modules that no other module imports, and those that upper layers rely on.
import './windows';
import './christmas/christmas';
import './daily/gift';
import './fair/fair';
import './new-page';
import './letters/letter';
import './letters/messages';
import './notices/asking';
import './notices/later-gifts';
import './rating/rating';
import './ads/dog';
import './ads/frame';
import './ads/offers/carried';
import './ads/offers/faint';
import './ads/test-screen';
import './ads/watch';
import './video-help/building';
import './video-help/feeding';
import './video-help/mending';
import './video-help/planting';
import './works/pill';
import './works/start-card';
import './shop/shop';
import './week';
import './works/times';

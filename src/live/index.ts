// The layer `live`: what changes from day to day, such as gifts, fairs, Christmas, the shop and letters.
//
// Importing these modules runs their code, which adds windows, buttons and per-frame steps to the game. They import the
// layer's other modules.
import './windows';
import './christmas/christmas';
import './daily/gift';
import './fair/fair';
import './reload-page';
import './letters/letter';
import './letters/messages';
import './notices/permission';
import './notices/gift-and-week';
import './rating/rating';
import './ads/dog';
import './ads/offer-schedule';
import './ads/offers/tool-and-health';
import './ads/offers/faint';
import './ads/video';
import './video-help/building';
import './video-help/feeding';
import './video-help/mending';
import './video-help/planting';
import './works/site-button';
import './works/start-card';
import './shop/shop';
import './week';
import './works/durations';

// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './windows';
import './letters/letter';
import './letters/messages';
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
import './works/times';

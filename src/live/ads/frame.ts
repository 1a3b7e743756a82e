import { game } from '../../engine/core/game';
import { between, chance } from '../../engine/core/random';
import { every, STEPS } from '../../engine/core/steps';
import { netMode } from '../../farm/deed';
import { tutorialOn } from '../../farm/page';
import { visita } from '../../social/visit/state';
import { hereFor } from '../windows';
import { cardFrame } from './card';
import { offerCalm } from './offers/calm-night';
import { offerArrows } from './offers/crossbow';
import { doubleFrame, offerDouble } from './offers/double-work';
import { offerFeed, offerWater } from './offers/farm';
import { offerGift } from './offers/gift';

/** Seconds of play between two surprises, and until one is tried again that came at a wrong moment. */
const nextGift = () => between(360, 600);
const AGAIN = 20;
/** Seconds between two looks at what the farm lacks. */
const LOOK = 1;
/** Seconds before the first: who comes back is greeted first, and gets his daily gift. */
const ARRIVES = 10;
/** How likely a look offers that the helpers work harder. */
const LIVELY = 0.01;

const wait = { gift: nextGift() };

/** What the farm lacks is the host's matter. */
const look = every(LOOK, () => {
  if (hereFor() < ARRIVES) return;
  offerWater();
  if (chance.next() < LIVELY) offerDouble();
  offerArrows();
  offerFeed();
  offerCalm();
});

STEPS.anúncios = (dt) => {
  cardFrame();
  if (game.state !== 'playing' || visita.on || netMode() === 'guest') return;
  doubleFrame(dt);
  look(dt);
  if (tutorialOn()) return;
  wait.gift -= dt;
  if (wait.gift <= 0) wait.gift = offerGift() ? nextGift() : AGAIN;
};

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

/** Returns the seconds of play until the next surprise gift is offered. */
const nextGift = () => between(360, 600);
/** Seconds until a gift is offered again that came at the wrong moment. */
const AGAIN = 20;
/** Seconds between two checks of what the farm lacks. */
const LOOK = 1;
/** Seconds without offers after the player has entered the farm: first come the greeting and the daily gift. */
const ARRIVES = 10;
/** Probability that a check offers to double the workers' speed. */
const LIVELY = 0.01;

const wait = { gift: nextGift() };

/** Offers what the farm lacks. Guests don't run this. */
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

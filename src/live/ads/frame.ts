import { game } from '../../engine/core/game';
import { randomBetween, randomSource } from '../../engine/core/random';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { netMode } from '../../farm/deed';
import { tutorialOn } from '../../farm/page';
import { visita } from '../../social/visit/state';
import { secondsOnFarm } from '../windows';
import { updateCard } from './card';
import { offerCalm } from './offers/calm-night';
import { offerArrows } from './offers/crossbow';
import { offerDouble, updateDoubleWork } from './offers/double-work';
import { offerFeed, offerWater } from './offers/farm';
import { offerGift } from './offers/gift';

/** Returns the seconds of play until the next surprise gift is offered. */
const secondsToNextGift = () => randomBetween(360, 600);
/** Seconds until a gift is offered again that came at the wrong moment. */
const RETRY_DELAY = 20;
/** Seconds between two checks of what the farm lacks. */
const CHECK_INTERVAL = 1;
/** Seconds without offers after the player has entered the farm: first come the greeting and the daily gift. */
const ARRIVAL_TIME = 10;
/** Probability that a check offers to double the workers' speed. */
const DOUBLE_WORK_CHANCE = 0.01;

const wait = { gift: secondsToNextGift() };

/** Offers what the farm lacks. Guests don't run this. */
const checkFarm = everySeconds(CHECK_INTERVAL, () => {
  if (secondsOnFarm() < ARRIVAL_TIME) return;
  offerWater();
  if (randomSource.next() < DOUBLE_WORK_CHANCE) offerDouble();
  offerArrows();
  offerFeed();
  offerCalm();
});

STEPS.anúncios = (dt) => {
  updateCard();
  if (game.state !== 'playing' || visita.on || netMode() === 'guest') return;
  updateDoubleWork(dt);
  checkFarm(dt);
  if (tutorialOn()) return;
  wait.gift -= dt;
  if (wait.gift <= 0) wait.gift = offerGift() ? secondsToNextGift() : RETRY_DELAY;
};

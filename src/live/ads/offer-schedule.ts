import { game } from '../../engine/core/game';
import { randomBetween, randomSource } from '../../engine/core/random';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { isTutorialOn } from '../../farm/page';
import { isGuestOrVisitor } from '../../social/visit/state';
import { secondsOnFarm } from '../windows';
import { updateOfferCard } from './card';
import { offerCalmNight } from './offers/calm-night';
import { offerArrows } from './offers/crossbow';
import { offerDoubleWork, updateDoubleWork } from './offers/double-work';
import { offerFeed, offerWatering } from './offers/farm';
import { offerGift } from './offers/gift';

/** Returns a random time until the next surprise gift is offered, in seconds of play. */
const randomGiftDelay = () => randomBetween(360, 600);
/** Seconds of play until the next attempt if a gift couldn't be offered. */
const GIFT_RETRY_DELAY = 20;
/** Seconds between two checks whether the farm lacks anything. */
const CHECK_INTERVAL = 1;
/** Seconds without offers after the player has entered the farm: first come the greeting and the daily gift. */
const NO_OFFERS_TIME = 10;
/** Probability that a check offers to double the workers' speed. */
const DOUBLE_WORK_OFFER_CHANCE = 0.01;

/** Seconds of play until the next surprise gift is offered. */
const timeUntil = { nextGift: randomGiftDelay() };

/** Offers videos that give what the farm lacks. Guests don't run this. */
const offerUsefulVideos = everySeconds(CHECK_INTERVAL, () => {
  if (secondsOnFarm() < NO_OFFERS_TIME) return;
  offerWatering();
  if (randomSource.next() < DOUBLE_WORK_OFFER_CHANCE) offerDoubleWork();
  offerArrows();
  offerFeed();
  offerCalmNight();
});

FRAME_STEPS.anúncios = (dt) => {
  updateOfferCard();
  if (game.state !== 'playing' || isGuestOrVisitor()) return;
  updateDoubleWork(dt);
  offerUsefulVideos(dt);
  if (isTutorialOn()) return;
  timeUntil.nextGift -= dt;
  if (timeUntil.nextGift <= 0)
    timeUntil.nextGift = offerGift() ? randomGiftDelay() : GIFT_RETRY_DELAY;
};

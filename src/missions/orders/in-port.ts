import { game } from '../../engine/core/game';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { toast } from '../../farm/page';
import { AREA } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto } from '../../places/port/port';
import { isAnybodyTalking } from '../../places/speech/say';
import { isTalkingInPort } from '../chain/port-people';
import { pedGera } from './draw';
import { payDeliveredOrder } from './progress';
import './talk';

// Keeps the orders up to date while the player is in the port.

/** Seconds for which a person keeps facing the player after the conversation. */
const FACING_TIME = 0.6;
/** Seconds between two checks of the orders. */
const CHECK_INTERVAL = 0.5;

/** Day for which the player was told whether there is an order; -1 outside the port. */
let vistoDia = -1;

/**
 * True if the player is in the port. False for a guest until the host has sent the guest's backpack, because the orders
 * are stored with it.
 */
const isInPort = () => currentAreaIndex() === AREA.porto && !falaGuest();

const checkOrders = everySeconds(CHECK_INTERVAL, () => {
  const isPlayerHere = isInPort();
  const isQuiet = game.state === 'playing' && !isAnybodyTalking();
  if (isQuiet) payDeliveredOrder();
  if (isPlayerHere && isQuiet) announceOrder();
  if (!isPlayerHere) vistoDia = -1;
});

FRAME_STEPS.pedidos = (dt) => {
  if (isInPort() && isAnybodyTalking()) keepTalkingPeopleStanding();
  checkOrders(dt);
};

/** Keeps the people who are talking with the player from walking away. */
function keepTalkingPeopleStanding() {
  porto.people.forEach((person, personIndex) => {
    if (isTalkingInPort(personIndex)) person.talk = Math.max(person.talk, FACING_TIME);
  });
}

/** Chooses the day's order and tells the player about it once. */
function announceOrder() {
  pedGera();
  const { day: offerDay, list: orders, nextOrderDay } = porto.ped;
  if (vistoDia === offerDay || offerDay !== game.day) return;
  vistoDia = offerDay;
  if (orders.some(({ state }) => !state)) {
    toast('Tem um pedido novo no porto: procure o ! em cima de um morador.');
  } else if (!orders.length && nextOrderDay > offerDay) {
    toast('Hoje você já ajudou o porto. Amanhã tem outro pedido!');
  }
}

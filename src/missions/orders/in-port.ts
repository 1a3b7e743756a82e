import { game } from '../../engine/core/game';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { toast } from '../../farm/page';
import { AREA } from '../../places/inner/areas';
import { currentArea } from '../../places/inner/walk';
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

const isInPort = () => currentArea() === AREA.porto && !falaGuest();

const checkOrders = everySeconds(CHECK_INTERVAL, () => {
  const isPlayerHere = isInPort();
  const isQuiet = game.state === 'playing' && !isAnybodyTalking();
  if (isQuiet) payDeliveredOrder();
  if (isPlayerHere && isQuiet) announceOrder();
  if (!isPlayerHere) vistoDia = -1;
});

STEPS.pedidos = (dt) => {
  if (isInPort() && isAnybodyTalking()) keepStanding();
  checkOrders(dt);
};
STEPS.pedidos.visit = 'home';

/** Keeps the people who are talking with the player from walking away. */
function keepStanding() {
  porto.people.forEach((person, personIndex) => {
    if (isTalkingInPort(personIndex)) person.talk = Math.max(person.talk, FACING_TIME);
  });
}

/** Draws the day's order and tells the player about it once. */
function announceOrder() {
  pedGera();
  const { day: lastDrawDay, list: orders, nextOrderDay } = porto.ped;
  if (vistoDia === lastDrawDay || lastDrawDay !== game.day) return;
  vistoDia = lastDrawDay;
  if (orders.some(({ state }) => !state)) {
    toast('Tem um pedido novo no porto: procure o ! em cima de um morador.');
  } else if (!orders.length && nextOrderDay > lastDrawDay) {
    toast('Hoje você já ajudou o porto. Amanhã tem outro pedido!');
  }
}

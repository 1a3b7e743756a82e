import { game } from '../../engine/core/game';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { toast } from '../../farm/page';
import { AREA } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto } from '../../places/port/port';
import { isAnybodyTalking } from '../../places/speech/say';
import { isTalkingInPort } from '../chain/port-people';
import { payDeliveredOrder } from './course';
import { pedGera } from './draw';
import './talk';

// Keeps the orders up to date while the player is in the port.

/** Seconds for which a person still faces the player after their last word. */
const FACING_TIME = 0.6;
/** Seconds between two checks of the orders. */
const CHECK_INTERVAL = 0.5;

/** Day for which the player was told whether there is an order; -1 outside the port. */
let vistoDia = -1;

const isInPort = () => hereArea() === AREA.porto && !falaGuest();

const checkOrders = everySeconds(CHECK_INTERVAL, () => {
  const here = isInPort();
  const quiet = game.state === 'playing' && !isAnybodyTalking();
  if (quiet) payDeliveredOrder();
  if (here && quiet) announceOrder();
  if (!here) vistoDia = -1;
});

STEPS.pedidos = (dt) => {
  if (isInPort() && isAnybodyTalking()) keepStanding();
  checkOrders(dt);
};
STEPS.pedidos.visit = 'home';

/** Keeps the people who are talking with the player from walking away. */
function keepStanding() {
  porto.npcs.forEach((npc, i) => {
    if (isTalkingInPort(i)) npc.talk = Math.max(npc.talk, FACING_TIME);
  });
}

/** Draws the day's order and tells the player about it once. */
function announceOrder() {
  pedGera();
  const { day, list, livre } = porto.ped;
  if (vistoDia === day || day !== game.day) return;
  vistoDia = day;
  if (list.some(({ st }) => !st)) {
    toast('Tem um pedido novo no porto: procure o ! em cima de um morador.');
  } else if (!list.length && livre > day) {
    toast('Hoje você já ajudou o porto. Amanhã tem outro pedido!');
  }
}

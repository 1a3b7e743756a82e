import { game } from '../../engine/core/game';
import { every, STEPS } from '../../engine/core/steps';
import { toast } from '../../farm/page';
import { AREA } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto } from '../../places/port/port';
import { inTalk } from '../../places/speech/say';
import { portTalks } from '../chain/port-people';
import { pedAcerta } from './course';
import { pedGera } from './draw';
import './talk';

// The port of somebody who has come for the day's order.

/** Seconds for which somebody still faces the player after his last word. */
const STAYS = 0.6;
/** Seconds between two looks at what is ready. */
const EVERY = 0.5;

/** The day for which the player was told whether there is an order; -1 away from the port. */
let vistoDia = -1;

const inPort = () => hereArea() === AREA.porto && !falaGuest();

const look = every(EVERY, () => {
  const here = inPort();
  const quiet = game.state === 'playing' && !inTalk();
  if (quiet) pedAcerta();
  if (here && quiet) today();
  if (!here) vistoDia = -1;
});

STEPS.pedidos = (dt) => {
  if (inPort() && inTalk()) listen();
  look(dt);
};
STEPS.pedidos.visit = 'home';

/** Who speaks with the player stands still. */
function listen() {
  porto.npcs.forEach((npc, i) => {
    if (portTalks(i)) npc.talk = Math.max(npc.talk, STAYS);
  });
}

/** Somebody is chosen for the day, and the player hears of it. */
function today() {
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

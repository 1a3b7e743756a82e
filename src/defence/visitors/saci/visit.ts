import * as v from 'valibot';
import { game } from '../../../engine/core/game';
import { whenLaid } from '../../../engine/core/later';
import { real, whole } from '../../../engine/core/outside';
import { between, chance } from '../../../engine/core/random';
import { SAVED, section } from '../../../engine/core/section';
import { set } from '../../../engine/core/set';
import { STEPS } from '../../../engine/core/steps';
import { sfx } from '../../../engine/sound/sfx';
import { playerLevel } from '../../../engine/world/land';
import { clampWorld } from '../../../engine/world/sea';
import { animals } from '../../../farm/animals/animals';
import { updateAnimals } from '../../../farm/animals/walking';
import { arrange } from '../../../farm/building/arrange';
import { placement } from '../../../farm/building/placing';
import { hourNow, isNight } from '../../../farm/clock';
import { netMode } from '../../../farm/deed';
import { updateSlimes } from '../../../farm/haunts/behaviour';
import {
  alive,
  beastFlee,
  removeSlime,
  type Slime,
  slimes,
  spawnSlime,
} from '../../../farm/haunts/haunt';
import { news } from '../../../farm/news';
import { inside, player, toPlayer } from '../../../farm/player';
import { saciHud } from './bar';
import { saciDevolve, saciSolta, tellComing } from './ending';
import './figure';
import { dragForGuest } from './friends';
import { SACI, saciE } from './kind';
import { saciAlvos, saciUpdate, startRunning } from './running';

/**
 * Minimum player level for a visit; the hours between which it is scheduled; and the hour after which a missed visit is
 * dropped.
 */
const LVL = 35;
const FROM = 13;
const LATEST = 16.1;
const TOO_LATE = 17.1;

/** When on, the next visit takes place whatever the level and the odds. For testing, with `?saci=agora`. */
const forced = { on: /[?&]saci=agora\b/.test(location.search) };

/** Returns the probability of a visit today. */
export function saciChance(): number {
  const lvl = playerLevel();
  if (lvl < LVL) return 0;
  return 0.35 + 0.1 * Math.min(3, Math.floor((lvl - LVL) / 5));
}

/** Decides once a day, from 12:30 on, whether the Saci comes and at what hour. */
export function saciAgendar(): void {
  const now = hourNow();
  if (SACI.dia === game.day || isNight() || now < FROM - 0.5) return;
  SACI.dia = game.day;
  SACI.hora = 0;
  if (!forced.on && chance.next() >= saciChance()) return;
  forced.on = false;
  const first = Math.max(now, FROM);
  SACI.hora = first + between(0, Math.max(0.2, LATEST - first));
}

/** For testing: makes the Saci come as soon as the player is on the farm by day. */
export function saciAgora(): string {
  forced.on = true;
  SACI.dia = -1;
  saciAgendar();
  if (SACI.dia === game.day) SACI.hora = hourNow();
  return 'o Saci vem já';
}

/** True if the player is on the farm and isn't placing or moving anything. */
const onTheFarm = () =>
  game.state === 'playing' && !inside.indoors && !arrange.now && !placement.now;

/**
 * Creates the Saci at a distance, behind one of the animals as seen by the player. Returns false if there is none to
 * take.
 */
function saciNasce(): boolean {
  const open = saciAlvos();
  const alvo = open[Math.floor(chance.next() * open.length)];
  if (!alvo) return false;
  const { x, z } = alvo.pos;
  const far = toPlayer(alvo.pos);
  const out = far > 0.01 ? 20 / far : 0;
  const from = { x: x + (x - player.pos.x) * out, z: z + (z - player.pos.z) * out };
  clampWorld(from);
  spawnSlime('saci', from);
  const s = slimes.at(-1);
  if (!s || !saciE(s)) return false;
  set(s, { alvo, fase: 'chega', yaw: Math.atan2(x - s.pos.x, z - s.pos.z) });
  set(SACI, { s, a: null, levou: false });
  startRunning();
  tellComing();
  return true;
}

/** Waits for the hour of the visit, and warns the player before it. */
function awaitHim(dt: number) {
  saciAgendar();
  if (!SACI.hora || isNight() || hourNow() < SACI.hora) return;
  if (hourNow() > TOO_LATE) {
    SACI.hora = SACI.avisoT = 0;
    return;
  }
  if (!onTheFarm() || !saciAlvos().length) return;
  if (!SACI.avisoT) {
    SACI.avisoT = 4;
    sfx.assobio();
    news('Um redemoinho na beira da mata... é o SACI! Cuide dos bichos!');
    return;
  }
  SACI.avisoT -= dt;
  if (SACI.avisoT > 0) return;
  SACI.hora = SACI.avisoT = 0;
  saciNasce();
}

STEPS.saci = (dt) => {
  if (netMode() === 'guest') dragForGuest(dt);
  else {
    for (let i = slimes.length - 1; i >= 0; i--) {
      const s = slimes[i] as Slime;
      if (!saciE(s)) continue;
      if (!alive(s)) {
        if (beastFlee(s, dt)) removeSlime(s);
      } else if (s === SACI.s) saciUpdate(s, dt);
      else s.dying = 0.001; // a Saci whose visit was run by another device
    }
    // the Saci was removed, for example in the morning
    if (SACI.s && !slimes.includes(SACI.s)) SACI.s = null;
    if (!SACI.s && SACI.a) saciDevolve(saciSolta());
    if (!SACI.s) awaitHim(dt);
  }
  saciHud();
};
STEPS.saci.waits = true;

// Hides the Saci from the update of the other haunts: he ignores fences, and also comes on calm nights.
const apart: Slime[] = [];
updateSlimes.wrap((inner) => (dt) => {
  if (netMode() === 'guest') {
    inner(dt);
    return;
  }
  apart.length = 0;
  for (let i = slimes.length - 1; i >= 0; i--) {
    const s = slimes[i] as Slime;
    if (saciE(s)) apart.push(...slimes.splice(i, 1));
  }
  try {
    inner(dt);
  } finally {
    slimes.push(...apart);
  }
});

// Hides the animal on the Saci's rope from the update of the other animals.
updateAnimals.wrap((inner) => (dt) => {
  const { a } = SACI;
  const at = a ? animals.indexOf(a) : -1;
  if (!a || at < 0) {
    inner(dt);
    return;
  }
  animals.splice(at, 1);
  try {
    inner(dt);
  } finally {
    animals.splice(at, 0, a);
  }
});

/** Last day decided and the hour of the visit. Saved so that loading again doesn't draw a new result. */
SAVED.saci = section({
  read: v.tuple([whole(), real(0, 24)]),
  write: () => [Math.max(0, SACI.dia), SACI.hora],
  load: ([dia, hora] = [0, 0]) => void set(SACI, { dia, hora }),
});

whenLaid(() => {
  saciSolta();
  set(SACI, { s: null, avisoT: 0, levou: false });
});

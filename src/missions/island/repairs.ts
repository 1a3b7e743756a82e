import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { lerp } from '../../engine/core/maths';
import { over, type Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { falta, fmtTime } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { farmerTools } from '../../engine/models/tools';
import { sfx } from '../../engine/sound/sfx';
import { doer } from '../../farm/deed';
import { soundsFrom } from '../../farm/hearing';
import { toast } from '../../farm/page';
import { addPuff } from '../../farm/smoke';
import { AREA, originOf } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { ILHA_HUT, ILHA_PX, ILHA_RANCHO, ilha, ilhaObra } from '../../places/island/island';
import { falaGuest } from '../../places/neighbours/tonico';
import type { Doll } from '../../places/scenery/tonico';
import { falaSay } from '../../places/speech/say';
import { MISSOES, missaoFeita, stepAge, story } from '../../places/story/mission';
import { campStep, type MissionStep, STEP_KINDS } from '../chain/chain';
import { campPasso } from '../chain/course';
import { islandNews } from './chapter';
import { progressLabel } from './progress-label';
import { campIlhaSpk } from './tonico-away';
import { rest, turnTo, walkTo } from './walking';

// Tonico repairs the island. The work continues wherever the player is, and its progress is saved with the mission.

const onIsland = () => hereArea() === AREA.ilha;
const secondsDone = () => Number(story.missao?.flags.t ?? 0);

STEP_KINDS.obra = {
  sign: ({ text, sec = 0 }) => {
    const left = fmtTime(Math.max(0, sec - secondsDone()));
    return { text: `${text} · ${falta(left)}${onIsland() ? '' : ' (na ilha)'}` };
  },
  // a guest's device counts the seconds itself, so the host checks the time since the step began instead
  done: ({ sec = 0 }) => (doer() === undefined ? secondsDone() >= sec : stepAge() >= sec),
};

/** The current repair: the mission's id, the time its step began, the step, and the seconds worked so far. */
let work: { id: string; since: number; step: MissionStep; t: number } | null = null;
whenLeaving(() => {
  work = null;
});

/**
 * Progress of the last repair that this device has counted. If a guest becomes the host, the work continues from here.
 */
const counted = { since: 0, t: 0 };

/** Seconds between two attempts to end the step, in case the host hasn't received the first one. */
const AGAIN = 2;
/** Seconds until the next attempt. */
let told = 0;

/** Advances the current repair, and ends its step when the time is over. */
function getOn(dt: number) {
  const { missao } = story;
  if (work && missao?.id !== work.id) {
    const { id, step } = work;
    work = null;
    if (missaoFeita(id)) ready(id, step);
  }
  const step = campStep();
  if (!missao || step?.kind !== 'obra' || falaGuest()) return;
  const { id, since } = missao;
  if (work?.since !== since) {
    work = { id, since, step, t: counted.since === since ? counted.t : 0 };
  }
  // a guest's copy of the mission is overwritten by the host's, which doesn't count these seconds, so the higher value
  // wins
  work.t = Math.max(work.t, secondsDone()) + dt;
  missao.flags.t = work.t;
  set(counted, { since, t: work.t });
  told -= dt;
  if (work.t < (step.sec ?? 0) || told > 0) return;
  told = AGAIN;
  campPasso();
}

/** Shows the repaired part and tells the player about it. */
function ready(id: string, { stage = 0 }: MissionStep) {
  told = 0;
  ilhaObra(stage);
  const at = ilha.obraPos[stage];
  if (!onIsland() || !at) {
    toast(`${MISSOES[id]?.title}: pronto! Vá ver na ilha.`);
    return;
  }
  burst(over(at, 1.2), 0xfff1c0, 26, 3, 4, 0.8);
  addPuff(at.x, 0.6, at.z, 1.6);
  const w = campIlhaSpk();
  if (w) falaSay(w, 'rep_pronto', () => islandNews()?.(w));
}

// --- Tonico at work ---

/** What Tonico faces while he works, by stage (1 to 5), in the island's coordinates. */
const FACES: readonly (Pos | null)[] = [
  null,
  ILHA_HUT,
  ILHA_HUT,
  { x: ILHA_PX, z: 10 },
  ILHA_HUT,
  ILHA_RANCHO,
];

/** Tonico's walking speed, in metres per second. */
const SPEED = 2.2;
/** Distance in metres at which Tonico has reached his place. */
const THERE = 0.15;
/** Hammer blows per second. */
const BLOWS = 1.4;
/** Share of each blow during which the arm rises. */
const RISES = 0.7;

/** Progress of the current blow, 0 to 1. */
let blow = 0;

function hammer(doll: Doll, at: Pos) {
  const before = blow;
  blow = (game.time * BLOWS) % 1;
  doll.armR.rotation.x =
    blow < RISES ? lerp(-0.5, -2.5, blow / RISES) : lerp(-2.5, -0.3, (blow - RISES) / (1 - RISES));
  if (blow >= before) return;
  burst(over(at, 0.6), 0xffe08a, 4, 1.6, 2.2, 0.35, 0.6);
  soundsFrom(at, 20, () => sfx.chop());
}

/** Shows or hides the hammer in Tonico's hand. Its model is built on first use. */
function tool(doll: Doll, held: boolean) {
  let { martelo } = doll.tools;
  if (!martelo && held) {
    martelo = farmerTools().martelo;
    doll.tools.martelo = martelo;
    doll.hand.add(martelo);
  }
  if (martelo) martelo.visible = held;
}

/** Walks Tonico to his work and back, and lets him hammer there. */
function tonicoWorks(dt: number) {
  const doll = ilha.tonicoIlha;
  if (!doll || !onIsland()) return;
  const stage = work?.step.stage ?? 0;
  const at = ilha.obraPos[stage];
  const o = originOf(AREA.ilha);
  const to = at ? { x: at.x - o.x, z: at.z - o.z } : { x: doll.lx, z: doll.lz };
  const { position } = doll.root;
  tool(doll, !!at);
  if (Math.hypot(to.x - position.x, to.z - position.z) > THERE) {
    walkTo(doll, to, SPEED, dt);
    return;
  }
  rest(doll, dt);
  const face = FACES[stage];
  if (!at || !face) return;
  turnTo(doll, face, dt);
  hammer(doll, at);
}

/** Updates the repair ("obra") in each frame. */
export function campObraFrame(dt: number): void {
  if (game.state === 'menu') return;
  getOn(dt);
  tonicoWorks(dt);
}

const label = progressLabel('martelo');

/** Shows the repair's progress over the place where Tonico works. */
export function campObraLabel(): void {
  const at = work && onIsland() ? ilha.obraPos[work.step.stage ?? 0] : null;
  label(at ? over(at, 3) : null, work ? work.t / (work.step.sec ?? 1) : 0);
}

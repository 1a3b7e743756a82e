import { game } from '../../engine/core/game';
import { onLeaveFarm } from '../../engine/core/later';
import { lerp } from '../../engine/core/maths';
import { type Pos, pointAbove } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { falta, fmtTime } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { farmerTools } from '../../engine/models/tools';
import { sfx } from '../../engine/sound/sfx';
import { actingGuest } from '../../farm/deed';
import { playFrom } from '../../farm/hearing';
import { toast } from '../../farm/page';
import { addPuff } from '../../farm/smoke';
import { AREA, originOf } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { ILHA_HUT, ILHA_PX, ILHA_RANCHO, ilha, ilhaObra } from '../../places/island/island';
import { falaGuest } from '../../places/neighbours/tonico';
import type { WaitingCharacter } from '../../places/scenery/tonico';
import { falaSay } from '../../places/speech/say';
import { isMissionDone, MISSOES, secondsInStep, story } from '../../places/story/mission';
import { campStep, type MissionStep, STEP_KINDS } from '../chain/chain';
import { campPasso } from '../chain/course';
import { islandNews } from './chapter';
import { progressLabel } from './progress-label';
import { campIlhaSpk } from './tonico-away';
import { restLegs, turnTo, walkTo } from './walking';

// Tonico repairs the island. The work continues wherever the player is, and its progress is saved with the mission.

const isOnIsland = () => hereArea() === AREA.ilha;
const secondsDone = () => Number(story.missao?.flags.t ?? 0);

STEP_KINDS.obra = {
  sign: ({ text, sec = 0 }) => {
    const left = fmtTime(Math.max(0, sec - secondsDone()));
    return { text: `${text} · ${falta(left)}${isOnIsland() ? '' : ' (na ilha)'}` };
  },
  // a guest's device counts the seconds itself, so the host checks the time since the step began instead
  done: ({ sec = 0 }) =>
    actingGuest() === undefined ? secondsDone() >= sec : secondsInStep() >= sec,
};

/** The current repair: the mission's id, the time its step began, the step, and the seconds worked so far. */
let work: { id: string; since: number; step: MissionStep; t: number } | null = null;
onLeaveFarm(() => {
  work = null;
});

/**
 * Progress of the last repair that this device has counted. If a guest becomes the host, the work continues from here.
 */
const counted = { since: 0, t: 0 };

/** Seconds between two attempts to end the step, in case the host hasn't received the first one. */
const RETRY_INTERVAL = 2;
/** Seconds until the next attempt. */
let untilRetry = 0;

/** Advances the current repair, and ends its step when the time is over. */
function advanceRepair(dt: number) {
  const { missao } = story;
  if (work && missao?.id !== work.id) {
    const { id, step } = work;
    work = null;
    if (isMissionDone(id)) showRepair(id, step);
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
  untilRetry -= dt;
  if (work.t < (step.sec ?? 0) || untilRetry > 0) return;
  untilRetry = RETRY_INTERVAL;
  campPasso();
}

/** Shows the repaired part and tells the player about it. */
function showRepair(id: string, { stage = 0 }: MissionStep) {
  untilRetry = 0;
  ilhaObra(stage);
  const at = ilha.obraPos[stage];
  if (!isOnIsland() || !at) {
    toast(`${MISSOES[id]?.title}: pronto! Vá ver na ilha.`);
    return;
  }
  burst(pointAbove(at, 1.2), 0xfff1c0, 26, 3, 4, 0.8);
  addPuff(at.x, 0.6, at.z, 1.6);
  const tonico = campIlhaSpk();
  if (tonico) falaSay(tonico, 'rep_pronto', () => islandNews()?.(tonico));
}

// --- Tonico at work ---

/** What Tonico faces while he works, by stage (1 to 5), in the island's coordinates. */
const LOOK_TARGETS: readonly (Pos | null)[] = [
  null,
  ILHA_HUT,
  ILHA_HUT,
  { x: ILHA_PX, z: 10 },
  ILHA_HUT,
  ILHA_RANCHO,
];

/** Tonico's walking speed, in metres per second. */
const WALK_SPEED = 2.2;
/** Distance in metres at which Tonico has reached his place. */
const ARRIVAL_DISTANCE = 0.15;
/** Hammer blows per second. */
const BLOWS_PER_SECOND = 1.4;
/** Share of each blow during which the arm rises. */
const RISING_SHARE = 0.7;

/** Progress of the current blow, 0 to 1. */
let blowProgress = 0;

function hammer(doll: WaitingCharacter, at: Pos) {
  const before = blowProgress;
  blowProgress = (game.time * BLOWS_PER_SECOND) % 1;
  doll.armR.rotation.x =
    blowProgress < RISING_SHARE
      ? lerp(-0.5, -2.5, blowProgress / RISING_SHARE)
      : lerp(-2.5, -0.3, (blowProgress - RISING_SHARE) / (1 - RISING_SHARE));
  if (blowProgress >= before) return;
  burst(pointAbove(at, 0.6), 0xffe08a, 4, 1.6, 2.2, 0.35, 0.6);
  playFrom(at, 20, () => sfx.chop());
}

/** Shows or hides the hammer in Tonico's hand. Its model is built on first use. */
function showHammer(doll: WaitingCharacter, held: boolean) {
  let { martelo } = doll.tools;
  if (!martelo && held) {
    martelo = farmerTools().martelo;
    doll.tools.martelo = martelo;
    doll.hand.add(martelo);
  }
  if (martelo) martelo.visible = held;
}

/** Walks Tonico to his work and back, and lets him hammer there. */
function animateTonico(dt: number) {
  const doll = ilha.tonicoIlha;
  if (!doll || !isOnIsland()) return;
  const stage = work?.step.stage ?? 0;
  const at = ilha.obraPos[stage];
  const origin = originOf(AREA.ilha);
  const to = at ? { x: at.x - origin.x, z: at.z - origin.z } : { x: doll.lx, z: doll.lz };
  const { position } = doll.root;
  showHammer(doll, !!at);
  if (Math.hypot(to.x - position.x, to.z - position.z) > ARRIVAL_DISTANCE) {
    walkTo(doll, to, WALK_SPEED, dt);
    return;
  }
  restLegs(doll, dt);
  const face = LOOK_TARGETS[stage];
  if (!at || !face) return;
  turnTo(doll, face, dt);
  hammer(doll, at);
}

/** Updates the repair ("obra") in each frame. */
export function campObraFrame(dt: number): void {
  if (game.state === 'menu') return;
  advanceRepair(dt);
  animateTonico(dt);
}

const showProgress = progressLabel('martelo');

/** Shows the repair's progress over the place where Tonico works. */
export function updateRepairLabel(): void {
  const at = work && isOnIsland() ? ilha.obraPos[work.step.stage ?? 0] : null;
  showProgress(at ? pointAbove(at, 3) : null, work ? work.t / (work.step.sec ?? 1) : 0);
}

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

// Tonico builds on the island. It takes its time wherever the player is, and is kept with the mission.

const onIsland = () => hereArea() === AREA.ilha;
const secondsDone = () => Number(story.missao?.flags.t ?? 0);

STEP_KINDS.obra = {
  sign: ({ text, sec = 0 }) => {
    const left = fmtTime(Math.max(0, sec - secondsDone()));
    return { text: `${text} · ${falta(left)}${onIsland() ? '' : ' (na ilha)'}` };
  },
  // a guest's seconds are counted by his own device; whoever runs the farm looks at the clock
  done: ({ sec = 0 }) => (doer() === undefined ? secondsDone() >= sec : stepAge() >= sec),
};

/** The work that goes on: the mission's id, its step, and the seconds as this device has counted them. */
let work: { id: string; since: number; step: MissionStep; t: number } | null = null;
whenLeaving(() => {
  work = null;
});

/** How much of the last work this device has counted: a guest who comes to run the farm goes on from there. */
const counted = { since: 0, t: 0 };

/** Seconds after which the end is told again, if whoever runs the farm hasn't heard of it. */
const AGAIN = 2;
let told = 0;

/** Lets the work get on, and ends it. */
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
  // what a guest carries comes anew from the host, who counts none of this
  work.t = Math.max(work.t, secondsDone()) + dt;
  missao.flags.t = work.t;
  set(counted, { since, t: work.t });
  told -= dt;
  if (work.t < (step.sec ?? 0) || told > 0) return;
  told = AGAIN;
  campPasso();
}

/** What was repaired is there for all to see. */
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

/** What he looks at while he works on the stages 1 to 5: metres of the island. */
const FACES: readonly (Pos | null)[] = [
  null,
  ILHA_HUT,
  ILHA_HUT,
  { x: ILHA_PX, z: 10 },
  ILHA_HUT,
  ILHA_RANCHO,
];

/** Metres a second. */
const SPEED = 2.2;
/** Metres from his point at which he is there. */
const THERE = 0.15;
/** Blows a second, and the share of each in which the arm rises. */
const BLOWS = 1.4;
const RISES = 0.7;

/** How far the last blow had come, 0 to 1. */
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

/** The hammer in his hand, made when he first needs it. */
function tool(doll: Doll, held: boolean) {
  let { martelo } = doll.tools;
  if (!martelo && held) {
    martelo = farmerTools().martelo;
    doll.tools.martelo = martelo;
    doll.hand.add(martelo);
  }
  if (martelo) martelo.visible = held;
}

/** Brings him to his work and back. */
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

export function campObraFrame(dt: number): void {
  if (game.state === 'menu') return;
  getOn(dt);
  tonicoWorks(dt);
}

const label = progressLabel('martelo');

/** How far he is, over the place where he works. */
export function campObraLabel(): void {
  const at = work && onIsland() ? ilha.obraPos[work.step.stage ?? 0] : null;
  label(at ? over(at, 3) : null, work ? work.t / (work.step.sec ?? 1) : 0);
}

import { Group, type Mesh } from 'three';
import { game } from '../../engine/core/game';
import { easeOut, lerp } from '../../engine/core/maths';
import { add, addGroup } from '../../engine/core/meshes';
import { isNear, type Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { gBox, gCyl } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { burst } from '../../engine/effects/particles';
import { mats } from '../../engine/models/palette';
import { buildScaffold } from '../../engine/models/scaffold';
import { toolMats } from '../../engine/models/tools';
import { buildWorker, SHIRTS, type WorkerRig } from '../../engine/models/worker';
import { sfx } from '../../engine/sound/sfx';
import { inside, player } from '../player';
import { addPuff } from '../smoke';
import { l2w } from './space';

/** What the animation needs to know about a work. */
interface Job {
  x: number;
  z: number;
  rot: number;
  w: number;
  d: number;
  site?: object;
  fx?: Builders;
  /** position of the pile of planks, relative to the centre */
  pile?: Pos;
  /** true if the scaffold is already there */
  scaffold?: boolean;
}

interface Builder {
  rig: WorkerRig;
  head: Mesh;
  /** progress of the current hammer stroke, 0 to 1 */
  ph: number;
  /** strokes per second */
  speed: number;
}

export interface Builders {
  root: Group;
  crew: Builder[];
  /** seconds until the next plank is thrown */
  plankIn: number;
  /** the plank that is in the air */
  plank: { mesh: Mesh; t: number; to: { x: number; y: number; z: number }; spin: number } | null;
}

const isBig = ({ w, d }: Job) => Math.max(w, d) >= 3.5;

/** Returns the builders' positions relative to the centre, and the directions that they face. */
function places(job: Job): [x: number, y: number, z: number, yaw: number][] {
  const ex = job.w / 2 + 0.45;
  const ez = job.d / 2 + 0.45;
  if (isBig(job)) {
    return [
      [-0.45 * ex, 2.72, ez, Math.PI],
      [-ex, 1.42, -0.2 * ez, Math.PI / 2],
      [ex, 1.42, 0.15 * ez, -Math.PI / 2],
    ];
  }
  if (Math.max(job.w, job.d) < 2) return [[0, 0, ez + 0.5, Math.PI]];
  return [
    [-ex - 0.2, 0, 0.2, Math.PI / 2],
    [ex + 0.2, 0, -0.2, -Math.PI / 2],
  ];
}

function makeBuilders(job: Job): Builders {
  const root = new Group();
  root.position.set(job.x, 0, job.z);
  root.rotation.y = (job.rot * Math.PI) / 2;
  if (isBig(job) && !job.scaffold) root.add(buildScaffold(job.w, job.d));
  const crew = places(job).map(([x, y, z, yaw], k): Builder => {
    const rig = buildWorker(SHIRTS[(k + 2) % SHIRTS.length] ?? SHIRTS[0]);
    rig.root.position.set(x, y, z);
    rig.root.rotation.y = yaw;
    const tool = addGroup(rig.hand);
    add(tool, gCyl(0.03, 0.035, 0.55, 8), mats().wood, 0, -0.2, 0);
    const head = add(tool, gBox(0.14, 0.16, 0.3), toolMats().iron, 0, -0.48, 0);
    rig.armL.rotation.x = -0.6;
    rig.hand.rotation.x = -0.3;
    root.add(rig.root);
    return { rig, head, ph: (0.37 * k) % 1, speed: 1.3 + 0.14 * k };
  });
  scene.add(root);
  return { root, crew, plankIn: 0.6, plank: null };
}

export function removeBuilders(job: Job): void {
  job.fx?.root.removeFromParent();
  delete job.fx;
}

/** `game.time` before which no hammer is heard, so that many builders together aren't too loud. */
let quietUntil = 0;

/** Animates the builders: they hammer, and planks fly up to them. */
export function moveBuilders(job: Job, dt: number): void {
  job.fx ??= makeBuilders(job);
  const { crew } = job.fx;
  for (const builder of crew) {
    const before = builder.ph;
    builder.ph = (builder.ph + dt * builder.speed) % 1;
    const { armR, body } = builder.rig;
    const up = builder.ph < 0.72;
    armR.rotation.x = up
      ? lerp(-0.5, -2.6, easeOut(builder.ph / 0.72))
      : lerp(-2.6, -0.35, (builder.ph - 0.72) / 0.28);
    body.position.y = up ? 0 : -0.03;
    if (builder.ph < before) hitWithHammer(job, builder);
  }
  if (job.site) throwPlanks(job.fx, dt, job.pile);
}

const at = { x: 0, y: 0, z: 0 };

function hitWithHammer(job: Job, { head }: Builder) {
  const { elements } = head.matrixWorld;
  set(at, { x: elements[12], y: elements[13], z: elements[14] });
  burst(at, 0xffe08a, 5, 1.6, 2.2, 0.35, 0.6);
  addPuff(at.x, at.y - 0.15, at.z, 0.55);
  const isAudible = !inside.indoors && isNear(player.pos, job.x, job.z, 18);
  if (!isAudible || game.time < quietUntil) return;
  quietUntil = game.time + 0.2;
  sfx.chop();
}

/** Duration of a plank's flight, in seconds. */
const PLANK_FLIGHT_TIME = 0.9;

const CENTRE = { x: 0, z: 0 };

function throwPlanks(fx: Builders, dt: number, pile = CENTRE) {
  const { plank } = fx;
  if (!plank) {
    fx.plankIn -= dt;
    if (fx.plankIn > 0) return;
    fx.plankIn = randomBetween(1.1, 1.7);
    const to = fx.crew[Math.floor(Math.random() * fx.crew.length)]?.rig.root.position;
    if (!to) return;
    const mesh = add(fx.root, gBox(0.9, 0.08, 0.22), mats().plank, 0, 0.5, 0);
    fx.plank = {
      mesh,
      t: 0,
      to: { x: to.x, y: to.y + 0.4, z: to.z },
      spin: randomBetween(-3.5, 3.5),
    };
    return;
  }
  plank.t += dt;
  const { mesh, to, t, spin } = plank;
  const progress = Math.min(1, t / PLANK_FLIGHT_TIME);
  const arc = 1.6 * Math.sin(progress * Math.PI);
  mesh.position.set(
    lerp(pile.x, to.x, progress),
    lerp(0.5, to.y, progress) + arc,
    lerp(pile.z, to.z, progress),
  );
  mesh.rotation.set(0.4 * Math.sin(6 * t), spin * t, 0.3 * Math.sin(5 * t));
  if (progress < 1) return;
  const { x, z } = fx.root.position;
  const rot = Math.round(fx.root.rotation.y / (Math.PI / 2));
  const landing = l2w({ x, z, rot }, to.x, to.z);
  addPuff(landing.x, to.y, landing.z, 0.6);
  mesh.removeFromParent();
  fx.plank = null;
}

import { Group, type Mesh } from 'three';
import { game } from '../../engine/core/game';
import { easeOut, lerp } from '../../engine/core/maths';
import { add, addGroup } from '../../engine/core/meshes';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { gBox, gCyl } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { burst } from '../../engine/effects/particles';
import { mats } from '../../engine/models/palette';
import { buildScaffold } from '../../engine/models/scaffold';
import { toolMaterials } from '../../engine/models/tools';
import { buildWorker, SHIRTS, type WorkerRig } from '../../engine/models/worker';
import { sfx } from '../../engine/sound/sfx';
import { distanceToPlayer } from '../player';
import { addPuff } from '../smoke';
import { l2w } from './geometry';

/** What the builders' animation needs to know about a building job. */
interface AnimatedWork {
  x: number;
  z: number;
  quarterTurns: number;
  width: number;
  depth: number;
  /** set for a construction site, where planks are thrown up to the builders */
  site?: object;
  /** the builders' models and animation */
  fx?: BuildersAnimation;
  /** position of the pile of planks, relative to the centre */
  plankPilePosition?: Pos;
  /** true if the site already has a scaffold */
  hasScaffold?: boolean;
}

interface Builder {
  rig: WorkerRig;
  hammerHead: Mesh;
  /** progress of the current hammer stroke, 0 to 1 */
  strokeProgress: number;
  /** strokes per second */
  strokesPerSecond: number;
}

export interface BuildersAnimation {
  root: Group;
  crew: Builder[];
  /** seconds until the next plank is thrown */
  plankDelay: number;
  /** the plank that is in the air */
  plank: {
    mesh: Mesh;
    /** seconds since the plank was thrown */
    flightTime: number;
    /** relative to the site's centre */
    landingPoint: { x: number; y: number; z: number };
    /** in radians per second */
    spinSpeed: number;
  } | null;
}

/** True if the building is so large that its builders stand on a scaffold. */
const needsScaffold = ({ width, depth }: AnimatedWork) => Math.max(width, depth) >= 3.5;

/** Returns the builders' positions relative to the building's centre, and the directions that they face. */
function builderPositions(work: AnimatedWork): [x: number, y: number, z: number, yaw: number][] {
  const edgeX = work.width / 2 + 0.45;
  const edgeZ = work.depth / 2 + 0.45;
  if (needsScaffold(work)) {
    return [
      [-0.45 * edgeX, 2.72, edgeZ, Math.PI],
      [-edgeX, 1.42, -0.2 * edgeZ, Math.PI / 2],
      [edgeX, 1.42, 0.15 * edgeZ, -Math.PI / 2],
    ];
  }
  if (Math.max(work.width, work.depth) < 2) return [[0, 0, edgeZ + 0.5, Math.PI]];
  return [
    [-edgeX - 0.2, 0, 0.2, Math.PI / 2],
    [edgeX + 0.2, 0, -0.2, -Math.PI / 2],
  ];
}

function makeBuilders(work: AnimatedWork): BuildersAnimation {
  const root = new Group();
  root.position.set(work.x, 0, work.z);
  root.rotation.y = (work.quarterTurns * Math.PI) / 2;
  if (needsScaffold(work) && !work.hasScaffold) root.add(buildScaffold(work.width, work.depth));
  const crew = builderPositions(work).map(([x, y, z, yaw], i): Builder => {
    const rig = buildWorker(SHIRTS[(i + 2) % SHIRTS.length] ?? SHIRTS[0]);
    rig.root.position.set(x, y, z);
    rig.root.rotation.y = yaw;
    const tool = addGroup(rig.hand);
    add(tool, gCyl(0.03, 0.035, 0.55, 8), mats().wood, 0, -0.2, 0);
    const hammerHead = add(tool, gBox(0.14, 0.16, 0.3), toolMaterials().iron, 0, -0.48, 0);
    rig.armL.rotation.x = -0.6;
    rig.hand.rotation.x = -0.3;
    root.add(rig.root);
    return { rig, hammerHead, strokeProgress: (0.37 * i) % 1, strokesPerSecond: 1.3 + 0.14 * i };
  });
  scene.add(root);
  return { root, crew, plankDelay: 0.6, plank: null };
}

export function removeBuilders(work: AnimatedWork): void {
  work.fx?.root.removeFromParent();
  delete work.fx;
}

/** `game.time` before which no hammer is heard, so that many builders together aren't too loud. */
let hammersQuietUntil = 0;

/** Animates the builders: they hammer, and planks fly up to them. */
export function animateBuilders(work: AnimatedWork, dt: number): void {
  work.fx ??= makeBuilders(work);
  const { crew } = work.fx;
  for (const builder of crew) {
    const previousProgress = builder.strokeProgress;
    builder.strokeProgress = (builder.strokeProgress + dt * builder.strokesPerSecond) % 1;
    const { armR, body } = builder.rig;
    const isLifting = builder.strokeProgress < 0.72;
    armR.rotation.x = isLifting
      ? lerp(-0.5, -2.6, easeOut(builder.strokeProgress / 0.72))
      : lerp(-2.6, -0.35, (builder.strokeProgress - 0.72) / 0.28);
    body.position.y = isLifting ? 0 : -0.03;
    if (builder.strokeProgress < previousProgress) hitWithHammer(work, builder);
  }
  if (work.site) throwPlanks(work.fx, dt, work.plankPilePosition);
}

const hammerPosition = { x: 0, y: 0, z: 0 };

function hitWithHammer(work: AnimatedWork, { hammerHead }: Builder) {
  const { elements } = hammerHead.matrixWorld;
  setFields(hammerPosition, { x: elements[12], y: elements[13], z: elements[14] });
  burst(hammerPosition, 0xffe08a, 5, 1.6, 2.2, 0.35, 0.6);
  addPuff(hammerPosition.x, hammerPosition.y - 0.15, hammerPosition.z, 0.55);
  if (distanceToPlayer(work) > 18 || game.time < hammersQuietUntil) return;
  hammersQuietUntil = game.time + 0.2;
  sfx.chop();
}

/** Duration of a plank's flight, in seconds. */
const PLANK_FLIGHT_TIME = 0.9;

const SITE_CENTRE = { x: 0, z: 0 };

function throwPlanks(builders: BuildersAnimation, dt: number, plankPilePosition = SITE_CENTRE) {
  const { plank } = builders;
  if (!plank) {
    builders.plankDelay -= dt;
    if (builders.plankDelay > 0) return;
    builders.plankDelay = randomBetween(1.1, 1.7);
    const builderPosition =
      builders.crew[Math.floor(Math.random() * builders.crew.length)]?.rig.root.position;
    if (!builderPosition) return;
    const mesh = add(builders.root, gBox(0.9, 0.08, 0.22), mats().plank, 0, 0.5, 0);
    builders.plank = {
      mesh,
      flightTime: 0,
      landingPoint: { x: builderPosition.x, y: builderPosition.y + 0.4, z: builderPosition.z },
      spinSpeed: randomBetween(-3.5, 3.5),
    };
    return;
  }
  plank.flightTime += dt;
  const { mesh, landingPoint, flightTime, spinSpeed } = plank;
  const progress = Math.min(1, flightTime / PLANK_FLIGHT_TIME);
  const arc = 1.6 * Math.sin(progress * Math.PI);
  mesh.position.set(
    lerp(plankPilePosition.x, landingPoint.x, progress),
    lerp(0.5, landingPoint.y, progress) + arc,
    lerp(plankPilePosition.z, landingPoint.z, progress),
  );
  mesh.rotation.set(
    0.4 * Math.sin(6 * flightTime),
    spinSpeed * flightTime,
    0.3 * Math.sin(5 * flightTime),
  );
  if (progress < 1) return;
  const { x, z } = builders.root.position;
  const quarterTurns = Math.round(builders.root.rotation.y / (Math.PI / 2));
  const worldPoint = l2w({ x, z, quarterTurns }, landingPoint.x, landingPoint.z);
  addPuff(worldPoint.x, landingPoint.y, worldPoint.z, 0.6);
  mesh.removeFromParent();
  builders.plank = null;
}

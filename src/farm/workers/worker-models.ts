import './labels.css';
import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, lerp } from '../../engine/core/maths';
import { $, setHidden } from '../../engine/core/page';
import { isInView, scene, toScreen } from '../../engine/core/stage';
import { setRotation } from '../../engine/models/rigs';
import { buildWorker, SHIRTS } from '../../engine/models/worker';
import { isInSight } from '../../engine/world/culling';
import { IMPACT } from '../actions';
import { toolDefOf } from '../items';
import { inside } from '../player';
import { chopPose } from '../tool-poses';
import { workers } from './worker';
import type { Worker } from './worker-types';

/** Updates the models of all workers. Runs on guests' devices, too. */
export function updateWorkerModels(dt: number): void {
  let hasBuiltModel = false;
  for (const worker of workers) {
    if (!worker.rig && !worker.isHidden && !hasBuiltModel) {
      // at most one model is built in a frame, because building several at once makes the game stutter
      hasBuiltModel = true;
      worker.rig = buildWorker(SHIRTS[worker.shirt] ?? SHIRTS[0]);
      scene.add(worker.rig.root);
    }
    if (!worker.rig) continue;
    worker.rig.root.visible = !worker.isHidden;
    if (!worker.isHidden) poseWorker(worker, dt);
  }
}

/** The rotations towards which a worker's arms, tool and body turn, in radians. Set anew for each worker. */
const targetPose = { rightArm: 0, leftArm: 0, tool: 0, body: 0 };

function setTargetPose(rightArm: number, leftArm: number, tool = 0, body = 0) {
  targetPose.rightArm = rightArm;
  targetPose.leftArm = leftArm;
  targetPose.tool = tool;
  targetPose.body = body;
}

/** Tools that are swung from above: axe, pickaxe, sword. */
const SWUNG_TOOLS = new Set(['machado', 'picareta', 'espada']);

/** Chooses how the worker holds arms, tool and body. `walkSwing`: how far the arms swing in walking, from -1 to 1. */
function chooseTargetPose({ action, heldTool, carriedGoods, task }: Worker, walkSwing: number) {
  if (!action) {
    if (carriedGoods) setTargetPose(-0.75, -0.75);
    else setTargetPose(-0.5 * walkSwing, 0.5 * walkSwing, toolDefOf(heldTool)?.carryAngle);
    return;
  }
  const progress = Math.min(1, action.elapsed / action.duration);
  if (task?.kind === 'regar') {
    // the can hangs upright under the lifted arm, then tips
    setTargetPose(-1.2, -0.4, 1.2 + 0.7 * Math.sin(Math.PI * progress));
  } else if (SWUNG_TOOLS.has(heldTool)) {
    const { rightArmAngle, toolAngle, bodyAngle } = chopPose(IMPACT * progress);
    setTargetPose(rightArmAngle, 0.7 * rightArmAngle, toolAngle, bodyAngle);
  } else if (heldTool === 'vara') {
    const timeLeft = action.duration - action.elapsed;
    const pull = timeLeft < 0.5 ? 0.6 * (1 - timeLeft / 0.5) : 0;
    setTargetPose(-1.05 + 0.05 * Math.sin(1.6 * game.time) - pull, -0.5);
  } else setTargetPose(-0.9 - 0.4 * Math.sin(2 * Math.PI * progress), -0.4);
}

function showOnly(models: Record<string, Object3D>, name: string) {
  for (const key in models) (models[key] as Object3D).visible = key === name;
}

/** Height in metres of the tallest worker: one who holds up a fishing rod. Workers out of view aren't animated. */
const MAX_WORKER_HEIGHT = 3;

/** Moves a worker's model, and animates it. */
export const poseWorker = hook((worker: Worker, dt: number): void => {
  const { rig } = worker;
  if (!rig) return;
  const { root, body, legs, armR, armL, wateringCan, tools, carriedLoad } = rig;
  worker.walkPhase += dt * 10 * worker.walkAnimationStrength;
  const walkSwing = Math.sin(worker.walkPhase) * worker.walkAnimationStrength;
  root.position.copy(worker.pos);
  setRotation(root, 'y', worker.yaw);
  if (!isInSight(worker.pos, MAX_WORKER_HEIGHT)) return;
  legs[0].rotation.x = 0.7 * walkSwing;
  legs[1].rotation.x = -0.7 * walkSwing;
  body.position.y = 0.05 * Math.abs(walkSwing);

  wateringCan.visible = worker.heldTool === 'regador';
  showOnly(tools, worker.heldTool);
  showOnly(carriedLoad.items, worker.carriedGoods);

  const blend = damp(14, dt);
  chooseTargetPose(worker, walkSwing);
  armR.rotation.x = lerp(armR.rotation.x, targetPose.rightArm, blend);
  armL.rotation.x = lerp(armL.rotation.x, targetPose.leftArm, blend);
  const heldModel = worker.heldTool === 'regador' ? wateringCan : tools[worker.heldTool];
  if (heldModel) heldModel.rotation.x = lerp(heldModel.rotation.x, targetPose.tool, blend);
  body.rotation.x = lerp(body.rotation.x, targetPose.body, blend);
});

/** Updates the label above each worker: the name, and what the worker is doing or lacks. */
export function updateWorkerLabels(): void {
  const isOutdoors = game.state !== 'menu' && !inside.isAwayFromFarm;
  for (const worker of workers) {
    const screenPosition =
      isOutdoors && !worker.isHidden && worker.rig
        ? toScreen(worker.pos.x, 2.35, worker.pos.z)
        : null;
    if (!screenPosition || !isInView(screenPosition)) {
      if (worker.label) setHidden(worker.label, true);
      continue;
    }
    worker.label ??= newLabel();
    const text = `${worker.name} · ${worker.shortStatus}`;
    // compare with a copy, because browsers that translate the page change `textContent`
    if (worker.label.dataset.says !== text)
      worker.label.textContent = worker.label.dataset.says = text;
    worker.label.classList.toggle('warn', worker.needsAttention);
    setHidden(worker.label, false);
    worker.label.style.transform = `translate(${screenPosition.x}px, ${screenPosition.y}px) translate(-50%, -100%)`;
  }
}

function newLabel(): HTMLElement {
  const label = document.createElement('div');
  label.className = 'wlabel';
  $('floaters')?.append(label);
  return label;
}

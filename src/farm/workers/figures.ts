import './labels.css';
import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, lerp } from '../../engine/core/maths';
import { $, setHidden } from '../../engine/core/page';
import { isInView, scene, toScreen } from '../../engine/core/stage';
import { turnPart } from '../../engine/models/rigs';
import { buildWorker, SHIRTS } from '../../engine/models/worker';
import { isInSight } from '../../engine/world/sight';
import { IMPACT } from '../actions';
import { toolOf } from '../items';
import { inside } from '../player';
import { chopPose } from '../swings';
import type { Worker } from './helper';
import { workers } from './worker';

/** Updates the models of all workers. Runs on guests' devices, too. */
export function showWorkers(dt: number): void {
  let hasBuiltModel = false;
  for (const worker of workers) {
    if (!worker.rig && !worker.hidden && !hasBuiltModel) {
      // at most one model is built in a frame, because building several at once makes the game stutter
      hasBuiltModel = true;
      worker.rig = buildWorker(SHIRTS[worker.shirt] ?? SHIRTS[0]);
      scene.add(worker.rig.root);
    }
    if (!worker.rig) continue;
    worker.rig.root.visible = !worker.hidden;
    if (!worker.hidden) poseWorker(worker, dt);
  }
}

/** Target rotations of the worker's arms, tool and body, in radians. */
const arms = { right: 0, left: 0, tool: 0, lean: 0 };

/** Sets `arms`. */
function setArms(right: number, left: number, tool = 0, lean = 0) {
  arms.right = right;
  arms.left = left;
  arms.tool = tool;
  arms.lean = lean;
}

/** Tools that are swung from above. */
const SWUNG_TOOLS = new Set(['machado', 'picareta', 'espada']);

/** Sets `arms` for what the worker is doing. */
function poseArms({ act, look, carryK, task }: Worker, swing: number) {
  if (!act) {
    if (carryK) setArms(-0.75, -0.75);
    else setArms(-0.5 * swing, 0.5 * swing, toolOf(look)?.rest);
    return;
  }
  const progress = Math.min(1, act.t / act.dur);
  if (task?.kind === 'regar') {
    // the can hangs upright under the lifted arm, then tips
    setArms(-1.2, -0.4, 1.2 + 0.7 * Math.sin(Math.PI * progress));
  } else if (SWUNG_TOOLS.has(look)) {
    const { arm, tool, lean } = chopPose(IMPACT * progress);
    setArms(arm, 0.7 * arm, tool, lean);
  } else if (look === 'vara') {
    const left = act.dur - act.t;
    const pull = left < 0.5 ? 0.6 * (1 - left / 0.5) : 0;
    setArms(-1.05 + 0.05 * Math.sin(1.6 * game.time) - pull, -0.5);
  } else setArms(-0.9 - 0.4 * Math.sin(2 * Math.PI * progress), -0.4);
}

function showOnly(models: Record<string, Object3D>, name: string) {
  for (const key in models) (models[key] as Object3D).visible = key === name;
}

/** Height in metres of a worker who holds up a fishing rod. */
const WORKER_HEIGHT = 3;

/** Moves a worker's model, and animates it. */
export const poseWorker = hook((worker: Worker, dt: number): void => {
  const { rig } = worker;
  if (!rig) return;
  const { root, body, legs, armR, armL, can, tools, carry } = rig;
  worker.walk += dt * 10 * worker.moving;
  const swing = Math.sin(worker.walk) * worker.moving;
  root.position.copy(worker.pos);
  turnPart(root, 'y', worker.yaw);
  if (!isInSight(worker.pos, WORKER_HEIGHT)) return;
  legs[0].rotation.x = 0.7 * swing;
  legs[1].rotation.x = -0.7 * swing;
  body.position.y = 0.05 * Math.abs(swing);

  can.visible = worker.look === 'regador';
  showOnly(tools, worker.look);
  showOnly(carry.items, worker.carryK);

  const blend = damp(14, dt);
  poseArms(worker, swing);
  armR.rotation.x = lerp(armR.rotation.x, arms.right, blend);
  armL.rotation.x = lerp(armL.rotation.x, arms.left, blend);
  const held = worker.look === 'regador' ? can : tools[worker.look];
  if (held) held.rotation.x = lerp(held.rotation.x, arms.tool, blend);
  body.rotation.x = lerp(body.rotation.x, arms.lean, blend);
});

/** Updates the label above each worker: the name, and what the worker is doing or lacks. */
export function updateWorkerLabels(): void {
  const outdoors = game.state !== 'menu' && !inside.indoors;
  for (const worker of workers) {
    const at =
      outdoors && !worker.hidden && worker.rig ? toScreen(worker.pos.x, 2.35, worker.pos.z) : null;
    if (!at || !isInView(at)) {
      if (worker.label) setHidden(worker.label, true);
      continue;
    }
    worker.label ??= newLabel();
    const text = `${worker.name} · ${worker.short}`;
    // compares with a copy of its own: browsers that translate the page replace `textContent`
    if (worker.label.dataset.says !== text)
      worker.label.textContent = worker.label.dataset.says = text;
    worker.label.classList.toggle('warn', worker.warn);
    setHidden(worker.label, false);
    worker.label.style.transform = `translate(${at.x}px, ${at.y}px) translate(-50%, -100%)`;
  }
}

function newLabel(): HTMLElement {
  const label = document.createElement('div');
  label.className = 'wlabel';
  $('floaters')?.append(label);
  return label;
}

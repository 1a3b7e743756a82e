import './labels.css';
import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, lerp } from '../../engine/core/maths';
import { $, hide } from '../../engine/core/page';
import { isInView, scene, toScreen } from '../../engine/core/stage';
import { turn } from '../../engine/models/rigs';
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
  let building = false;
  for (const w of workers) {
    if (!w.rig && !w.hidden && !building) {
      // at most one model is built in a frame, because building several at once makes the game stutter
      building = true;
      w.rig = buildWorker(SHIRTS[w.shirt] ?? SHIRTS[0]);
      scene.add(w.rig.root);
    }
    if (!w.rig) continue;
    w.rig.root.visible = !w.hidden;
    if (!w.hidden) poseWorker(w, dt);
  }
}

/** Target rotations of the worker's arms, tool and body, in radians. */
const arms = { right: 0, left: 0, tool: 0, lean: 0 };

/** Sets `arms`. */
function hold(right: number, left: number, tool = 0, lean = 0) {
  arms.right = right;
  arms.left = left;
  arms.tool = tool;
  arms.lean = lean;
}

/** Tools that are swung from above. */
const BLOWS = new Set(['machado', 'picareta', 'espada']);

/** Sets `arms` for what the worker is doing. */
function workArms({ act, look, carryK, task }: Worker, swing: number) {
  if (!act) {
    if (carryK) hold(-0.75, -0.75);
    else hold(-0.5 * swing, 0.5 * swing, toolOf(look)?.rest);
    return;
  }
  const q = Math.min(1, act.t / act.dur);
  if (task?.kind === 'regar') {
    // the can hangs upright under the lifted arm, then tips
    hold(-1.2, -0.4, 1.2 + 0.7 * Math.sin(Math.PI * q));
  } else if (BLOWS.has(look)) {
    const { arm, tool, lean } = chopPose(IMPACT * q);
    hold(arm, 0.7 * arm, tool, lean);
  } else if (look === 'vara') {
    const left = act.dur - act.t;
    const pull = left < 0.5 ? 0.6 * (1 - left / 0.5) : 0;
    hold(-1.05 + 0.05 * Math.sin(1.6 * game.time) - pull, -0.5);
  } else hold(-0.9 - 0.4 * Math.sin(2 * Math.PI * q), -0.4);
}

function showOnly(models: Record<string, Object3D>, name: string) {
  for (const key in models) (models[key] as Object3D).visible = key === name;
}

/** Height in metres of a worker who holds up a fishing rod. */
const TALL = 3;

/** Moves a worker's model, and animates it. */
export const poseWorker = hook((w: Worker, dt: number): void => {
  const { rig } = w;
  if (!rig) return;
  const { root, body, legs, armR, armL, can, tools, carry } = rig;
  w.walk += dt * 10 * w.moving;
  const swing = Math.sin(w.walk) * w.moving;
  root.position.copy(w.pos);
  turn(root, 'y', w.yaw);
  if (!isInSight(w.pos, TALL)) return;
  legs[0].rotation.x = 0.7 * swing;
  legs[1].rotation.x = -0.7 * swing;
  body.position.y = 0.05 * Math.abs(swing);

  can.visible = w.look === 'regador';
  showOnly(tools, w.look);
  showOnly(carry.items, w.carryK);

  const k = damp(14, dt);
  workArms(w, swing);
  armR.rotation.x = lerp(armR.rotation.x, arms.right, k);
  armL.rotation.x = lerp(armL.rotation.x, arms.left, k);
  const held = w.look === 'regador' ? can : tools[w.look];
  if (held) held.rotation.x = lerp(held.rotation.x, arms.tool, k);
  body.rotation.x = lerp(body.rotation.x, arms.lean, k);
});

/** Updates the label above each worker: the name, and what the worker is doing or lacks. */
export function updateWorkerLabels(): void {
  const outdoors = game.state !== 'menu' && !inside.indoors;
  for (const w of workers) {
    const at = outdoors && !w.hidden && w.rig ? toScreen(w.pos.x, 2.35, w.pos.z) : null;
    if (!at || !isInView(at)) {
      if (w.label) hide(w.label, true);
      continue;
    }
    w.label ??= newLabel();
    const text = `${w.name} · ${w.short}`;
    // compares with a copy of its own: browsers that translate the page replace `textContent`
    if (w.label.dataset.says !== text) w.label.textContent = w.label.dataset.says = text;
    w.label.classList.toggle('warn', w.warn);
    hide(w.label, false);
    w.label.style.transform = `translate(${at.x}px, ${at.y}px) translate(-50%, -100%)`;
  }
}

function newLabel(): HTMLElement {
  const label = document.createElement('div');
  label.className = 'wlabel';
  $('floaters')?.append(label);
  return label;
}

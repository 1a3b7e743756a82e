import { DoubleSide, MeshBasicMaterial } from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { type Pos, pointAbove } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { ringGeo } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { STEPS } from '../../engine/core/steps';
import { burst } from '../../engine/effects/particles';
import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { LEAP_DISTANCE, startAct, strikeWithSword } from '../../farm/actions';
import { isAlive } from '../../farm/haunts/haunt';
import { distanceToPlayer, inside, player } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { swordPress, swordRelease } from '../../shell/controls/act';
import { combat, MARKER_HEIGHT, swordOn, updateSwordTarget } from './aim';
import { showTrail, updateTrails } from './trails';

/** Maximum pause between two strokes of a combo, in seconds. */
const COMBO_GAP = 0.9;
/** Seconds that the player must hold the button for a spin attack, and seconds until the next one. */
const SPIN_HOLD = 0.55;
const SPIN_CD = 4;
/** Speed at which the player leaps towards the target, in m/s. */
const LEAP_SPEED = 10;

const combo = {
  /** last stroke of the combo, from 1 to 3; 0 before the first */
  step: 0 as 0 | 1 | 2 | 3,
  at: -9,
  holding: false,
  /** seconds for which the button has been held, and whether that is long enough */
  hold: 0,
  ready: false,
  /** seconds until the next spin attack is possible */
  rest: 0,
};

/** Performs the next stroke of a combo. The third is the heavy one. */
function comboAttack(near: Pos | null): void {
  const { lock } = combat;
  const aimed = lock && isAlive(lock) ? lock : null;
  const goal = aimed?.pos ?? near;
  const goesOn = game.time - combo.at < COMBO_GAP && combo.step < 3;
  const step = (goesOn ? combo.step + 1 : 1) as 1 | 2 | 3;
  set(combo, { step, at: game.time });
  startAct('espada', goal?.x, goal?.z);
  const distance = goal ? distanceToPlayer(goal) : 0;
  if (goal && distance > 1.9 + 0.5 * (aimed?.K.scale ?? 1) && distance < LEAP_DISTANCE) {
    const k = LEAP_SPEED / distance;
    player.kb.set((goal.x - player.pos.x) * k, 0, (goal.z - player.pos.z) * k);
  }
  if (player.act) Object.assign(player.act, { combo: step, ...(step === 3 && { dur: 0.44 }) });
  showTrail(step);
  sfx.swing(step === 3);
}
strikeWithSword.answer(comboAttack);

swordPress.after(() => set(combo, { holding: true, hold: 0, ready: false }));

swordRelease.answer(() => {
  const { holding, ready, rest } = combo;
  set(combo, { holding: false, ready: false });
  const free = game.state === 'playing' && !inside.indoors;
  if (holding && ready && !rest && free && toolReady('espada')) spin();
});

/** Performs a spin attack. */
function spin() {
  set(combo, { rest: SPIN_CD, step: 0 });
  player.act = null;
  startAct('espada');
  if (player.act) Object.assign(player.act, { spin: true, dur: 0.42 });
  showTrail('spin');
  sfx.swing(true);
  tone(300, 0.3, 'sawtooth', 0.04, 700);
  burst(pointAbove(player.pos, 0.3), 0xfff1c0, 14, 4, 1.5, 0.4);
}

/** Ring that grows around the player while the spin attack charges. */
const charge = once(() => {
  const look = { color: 0xffd23a, transparent: true, depthWrite: false, side: DoubleSide };
  return add(scene, ringGeo(), new MeshBasicMaterial(look), 0, MARKER_HEIGHT, 0, false);
});

function updateCharge(dt: number) {
  const ring = charge();
  ring.visible = combo.holding && combo.hold > 0.12 && !combo.rest && swordOn();
  if (!combo.holding) return;
  combo.hold += dt;
  const k = Math.min(1, combo.hold / SPIN_HOLD);
  if (k === 1 && !combo.ready && !combo.rest) {
    combo.ready = true;
    tone(660, 0.12, 'triangle', 0.06, 990);
  }
  ring.position.set(player.pos.x, MARKER_HEIGHT, player.pos.z);
  ring.scale.setScalar(0.6 + 1.6 * k + (combo.ready ? 0.08 * Math.sin(20 * game.time) : 0));
  ring.material.opacity = combo.ready ? 0.95 : 0.55;
}

STEPS.combate = (dt) => {
  combo.rest = Math.max(0, combo.rest - dt);
  updateSwordTarget();
  updateCharge(dt);
  updateTrails(dt);
};
STEPS.combate.waits = true;

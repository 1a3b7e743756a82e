import { DoubleSide, MeshBasicMaterial } from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { over, type Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { ringGeo } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { STEPS } from '../../engine/core/steps';
import { burst } from '../../engine/effects/particles';
import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { LEAP, startAct, strike } from '../../farm/actions';
import { alive } from '../../farm/haunts/haunt';
import { inside, player, toPlayer } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { swordPress, swordRelease } from '../../shell/controls/act';
import { aimSword, combat, MARK_Y, swordOn } from './aim';
import { fadeTrails, leaveTrail } from './trails';

/** Maximum pause between two strokes of a combo, in seconds. */
const COMBO_GAP = 0.9;
/** Seconds that the player must hold the button for a spin attack, and seconds until the next one. */
const SPIN_HOLD = 0.55;
const SPIN_CD = 4;
/** Speed at which the player leaps towards the target, in m/s. */
const LEAP_SPEED = 10;

const row = {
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
  const aimed = lock && alive(lock) ? lock : null;
  const goal = aimed?.pos ?? near;
  const goesOn = game.time - row.at < COMBO_GAP && row.step < 3;
  const step = (goesOn ? row.step + 1 : 1) as 1 | 2 | 3;
  set(row, { step, at: game.time });
  startAct('espada', goal?.x, goal?.z);
  const d = goal ? toPlayer(goal) : 0;
  if (goal && d > 1.9 + 0.5 * (aimed?.K.scale ?? 1) && d < LEAP) {
    const k = LEAP_SPEED / d;
    player.kb.set((goal.x - player.pos.x) * k, 0, (goal.z - player.pos.z) * k);
  }
  if (player.act) Object.assign(player.act, { combo: step, ...(step === 3 && { dur: 0.44 }) });
  leaveTrail(step);
  sfx.swing(step === 3);
}
strike.answer(comboAttack);

swordPress.after(() => set(row, { holding: true, hold: 0, ready: false }));

swordRelease.answer(() => {
  const { holding, ready, rest } = row;
  set(row, { holding: false, ready: false });
  const free = game.state === 'playing' && !inside.indoors;
  if (holding && ready && !rest && free && toolReady('espada')) spin();
});

/** Performs a spin attack. */
function spin() {
  set(row, { rest: SPIN_CD, step: 0 });
  player.act = null;
  startAct('espada');
  if (player.act) Object.assign(player.act, { spin: true, dur: 0.42 });
  leaveTrail('spin');
  sfx.swing(true);
  tone(300, 0.3, 'sawtooth', 0.04, 700);
  burst(over(player.pos, 0.3), 0xfff1c0, 14, 4, 1.5, 0.4);
}

/** Ring that grows around the player while the spin attack charges. */
const charge = once(() => {
  const look = { color: 0xffd23a, transparent: true, depthWrite: false, side: DoubleSide };
  return add(scene, ringGeo(), new MeshBasicMaterial(look), 0, MARK_Y, 0, false);
});

function gather(dt: number) {
  const ring = charge();
  ring.visible = row.holding && row.hold > 0.12 && !row.rest && swordOn();
  if (!row.holding) return;
  row.hold += dt;
  const k = Math.min(1, row.hold / SPIN_HOLD);
  if (k === 1 && !row.ready && !row.rest) {
    row.ready = true;
    tone(660, 0.12, 'triangle', 0.06, 990);
  }
  ring.position.set(player.pos.x, MARK_Y, player.pos.z);
  ring.scale.setScalar(0.6 + 1.6 * k + (row.ready ? 0.08 * Math.sin(20 * game.time) : 0));
  ring.material.opacity = row.ready ? 0.95 : 0.55;
}

STEPS.combate = (dt) => {
  row.rest = Math.max(0, row.rest - dt);
  aimSword();
  gather(dt);
  fadeTrails(dt);
};
STEPS.combate.waits = true;

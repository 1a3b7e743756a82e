import { DoubleSide, MeshBasicMaterial } from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { gCone, ringGeo } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { LEAP } from '../../farm/actions';
import { alive, type Slime, slimes } from '../../farm/haunts/haunt';
import { strokeHits, swordLock, swordMeans } from '../../farm/haunts/sword';
import { inside, player, toPlayer } from '../../farm/player';

/** Metres at which the sword looks for somebody. */
const SEES = 9;
/** How much more one counts whom no leap reaches. */
const BEYOND = 2;
/** How much better another must be to take the mark over. */
const KEEPS = 1.35;

/** Whom the sword is aimed at. */
export const combat = { lock: null as Slime | null };
swordLock.answer(() => combat.lock);

/** Whom the player has pointed at: nobody takes the mark over before that stroke has ended. */
let meant: Slime | null = null;
swordMeans.answer((s) => {
  if (toPlayer(s.pos) < LEAP) meant = combat.lock = s; // beyond, who stands near is struck
});

/** The sword is drawn, and nothing keeps it from striking. */
export const swordOn = () =>
  player.tool === 'espada' && !inside.indoors && game.state === 'playing';

/** How far a haunt counts: less straight ahead than at the side; out of it without end. */
function scoreOf(s: Slime): number {
  const d = toPlayer(s.pos);
  if (!alive(s) || d > SEES) return Infinity;
  const { pos, yaw } = player;
  const ahead =
    d < 0.1 ? 1 : (Math.sin(yaw) * (s.pos.x - pos.x) + Math.cos(yaw) * (s.pos.z - pos.z)) / d;
  if (d > LEAP) return ahead < -0.2 ? Infinity : BEYOND * d * (1.7 - 0.7 * ahead);
  return d * (1.7 - 0.7 * ahead);
}

/** The haunt to aim at now; the one aimed at stays unless another is plainly better. */
export function pickLock(): Slime | null {
  let best: Slime | null = null;
  let least = Infinity;
  for (const s of slimes) {
    const score = scoreOf(s);
    if (score >= least) continue;
    least = score;
    best = s;
  }
  const { lock } = combat;
  return lock && slimes.includes(lock) && scoreOf(lock) < KEEPS * least ? lock : best;
}

/** The mark of whom a stroke hits, and of whom one has to walk up to. */
const RED = 0xff3b2f;
const YELLOW = 0xffd84a;
/** Around the red one: at night some eyes see red as dark as the grass. */
const CREAM = 0xfff3d6;
/** Metres over the ground at which marks lie: on a bed its ridges would hide them. */
export const MARK_Y = 0.2;

const marks = once(() => {
  const flat = { side: DoubleSide, transparent: true, opacity: 0.85, depthWrite: false };
  const ring = add(scene, ringGeo(), new MeshBasicMaterial(flat));
  const rim = add(ring, ringGeo(), new MeshBasicMaterial({ ...flat, color: CREAM }));
  rim.scale.setScalar(1.15);
  const arrow = add(scene, gCone(0.17, 0.36, 4), new MeshBasicMaterial());
  arrow.rotation.x = Math.PI;
  ring.castShadow = rim.castShadow = arrow.castShadow = false;
  return { ring, rim, arrow };
});

/** Looks whom the sword means, and marks him. */
export function aimSword(): void {
  if (!player.act || !meant || !alive(meant)) meant = null;
  combat.lock = swordOn() ? (meant ?? pickLock()) : null;
  const { ring, rim, arrow } = marks();
  const { lock } = combat;
  ring.visible = arrow.visible = lock !== null;
  if (!lock) return;
  const { pos, K } = lock;
  rim.visible = strokeHits();
  const colour = rim.visible ? RED : YELLOW;
  for (const { material } of [ring, arrow]) material.color.setHex(colour);
  ring.position.set(pos.x, MARK_Y, pos.z);
  ring.scale.setScalar(0.75 * K.scale + 0.05 * Math.sin(8 * game.time));
  const high = (K.ghost ? 1.75 : 2.05) * K.scale + 0.3 + 0.18 * Math.abs(Math.sin(5 * game.time));
  arrow.position.set(pos.x, high, pos.z);
  arrow.rotation.y = 3 * game.time;
}

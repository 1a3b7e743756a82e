import {
  AdditiveBlending,
  type BufferGeometry,
  InstancedMesh,
  Matrix4,
  MeshBasicMaterial,
  type MeshBasicMaterialParameters,
  PlaneGeometry,
  Quaternion,
  Vector3,
} from 'three';
import { game } from '../../../engine/core/game';
import { lerp, nearest } from '../../../engine/core/maths';
import { once } from '../../../engine/core/once';
import { pick } from '../../../engine/core/random';
import { gCone } from '../../../engine/core/shapes';
import { scene } from '../../../engine/core/stage';
import { burst } from '../../../engine/effects/particles';
import { glowTexture } from '../../../engine/models/lamp';
import { sfx } from '../../../engine/sound/sfx';
import { playFrom } from '../../../farm/hearing';
import { distanceToOutdoorPos, distanceToPlayer, inside } from '../../../farm/player';
import { addPuff } from '../../../farm/smoke';
import type { FencePiece } from '../../fence/piece';
import { fogo } from './fire';
import { findMule } from './kind';

/** Maximum number of burning pieces that show flames. */
const MAX_BURNING_SHOWN = 12;
/** Positions of the flames along a burning piece, as shares of its length. */
const FLAME_POSITIONS = [0.2, 0.5, 0.8];
/** Seconds before its end at which a fire starts to get smaller. */
const FADE_TIME = 1.2;

/** Creates an instanced mesh, so that all flames of one shape need only one draw call. */
function createInstances(n: number, shape: BufferGeometry, look: MeshBasicMaterialParameters) {
  const mesh = new InstancedMesh(
    shape,
    new MeshBasicMaterial({ transparent: true, depthWrite: false, fog: false, ...look }),
    n,
  );
  mesh.frustumCulled = false;
  mesh.count = 0;
  scene.add(mesh);
  return mesh;
}

const flames = once(() => {
  const n = MAX_BURNING_SHOWN * FLAME_POSITIONS.length;
  const glow = createInstances(
    MAX_BURNING_SHOWN + 1,
    new PlaneGeometry(2, 2).rotateX(-Math.PI / 2),
    {
      map: glowTexture(),
      color: 0xff8a2a,
      opacity: 0.5,
      blending: AdditiveBlending,
    },
  );
  glow.renderOrder = 2;
  return {
    glow,
    outer: createInstances(n, gCone(0.5, 1, 7), { color: 0xff7a14, opacity: 0.92 }),
    inner: createInstances(n, gCone(0.28, 0.7, 6), { color: 0xffd23a, opacity: 0.97 }),
  };
});

const m = new Matrix4();
const at = new Vector3();
const turn = new Quaternion();
const size = new Vector3();
const up = new Vector3(0, 1, 0);

function addInstance(
  mesh: InstancedMesh,
  y: number,
  wide: number,
  tall: number,
  x: number,
  z: number,
) {
  m.compose(at.set(x, y, z), turn, size.set(wide, tall, wide));
  mesh.setMatrixAt(mesh.count++, m);
}

/** Returns the current height of a piece's flames, in metres. */
function flameHeight({ kind, fire = 0 }: FencePiece): number {
  const full = kind === 'pen' ? 0.85 : kind === 'gate' ? 1.4 : 1.2;
  return fire < FADE_TIME ? full * Math.max(0.25, fire / FADE_TIME) : full;
}

function drawFire(piece: FencePiece, i: number) {
  const { glow, outer, inner } = flames();
  const { time } = game;
  turn.identity();
  addInstance(glow, 0.08, 2.1 + 0.18 * Math.sin(9 * time + i), 1, piece.x, piece.z);
  const high = flameHeight(piece);
  // no flames on a gate's posts
  const edge =
    piece.kind === 'gate' ? 0.3 / Math.hypot(piece.bx - piece.ax, piece.bz - piece.az) : 0;
  const base = piece.kind === 'pen' ? 0.35 : 0.5;
  FLAME_POSITIONS.forEach((along, k) => {
    const share = edge + along * (1 - 2 * edge);
    const phase = 2.1 * i + 1.7 * k;
    const h = high * (1 + 0.22 * Math.sin(21 * time + phase + 9 * along));
    const wide = 0.6 * (1 + 0.15 * Math.sin(17 * time + phase));
    const x = lerp(piece.ax, piece.bx, share);
    const z = lerp(piece.az, piece.bz, share);
    turn.setFromAxisAngle(up, 1.7 * time + phase);
    addInstance(outer, base + h / 2, wide, h, x, z);
    addInstance(inner, base + 0.35 * h, 1.25 * wide, h, x, z);
  });
}

/** Seconds until the next puff of smoke, and the next crackle. */
const timers = { smoke: 0, crackle: 0 };

/** Draws the fires and the glow under the mule. Runs on every device. */
export function fogoDraw(dt: number): void {
  const hidden = inside.indoors || game.state === 'menu';
  const list = hidden ? [] : fogo.pieces;
  const mule = hidden ? undefined : findMule();
  const all = flames();
  if (!list.length && !mule && !all.glow.count) return;
  for (const mesh of Object.values(all)) mesh.count = 0;
  list.slice(0, MAX_BURNING_SHOWN).forEach(drawFire);
  turn.identity();
  if (mule)
    addInstance(all.glow, 0.07, 1.5 + 0.15 * Math.sin(10 * game.time), 1, mule.pos.x, mule.pos.z);
  for (const mesh of Object.values(all)) {
    mesh.visible = mesh.count > 0;
    mesh.instanceMatrix.needsUpdate = true;
  }
  if (!list.length) return;
  updateSmoke(dt, list);
}

function updateSmoke(dt: number, list: readonly FencePiece[]) {
  timers.smoke -= dt;
  if (timers.smoke <= 0) {
    timers.smoke = 0.16;
    const piece = pick(list);
    if (distanceToPlayer(piece) < 40) {
      const along = 2.2 * (Math.random() - 0.5);
      const across = 0.3 * (Math.random() - 0.5);
      const x = piece.x + (piece.alongX ? along : across);
      const z = piece.z + (piece.alongX ? across : along);
      if (Math.random() < 0.5) addPuff(x, 1.5, z, 1.3);
      burst({ x, y: 1.1, z }, pick([0xffb02a, 0xff7a14]), 1, 0.8, 2.6, 0.8);
    }
  }
  timers.crackle -= dt;
  if (timers.crackle > 0) return;
  timers.crackle = 0.5 + 0.5 * Math.random();
  const near = nearest([...list], distanceToOutdoorPos, 26);
  if (near) playFrom(near, 26, () => sfx.crackle());
}

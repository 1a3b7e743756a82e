import { Group, type MeshStandardMaterial, PlaneGeometry } from 'three';
import { hook } from '../core/hook';
import { add } from '../core/meshes';
import { gBox, shared } from '../core/shapes';
import { scene } from '../core/stage';
import { mats } from '../models/palette';
import { signTexture, texMat } from '../models/signs';
import { type Gate, gates } from './gates';
import { dropInst, finishInst, type Instances, makeInst, setInst } from './instances';
import { buyable, CELL, cellAt, cellRect, LAND_NAMES, landSignSub, owned, SALE } from './land';
import { fenceObs, obstacles } from './solid';
import { spots } from './spots';

/** A straight stretch of fence from a to b, and the direction that leads out of the farm. */
export interface FencePart {
  ax: number;
  az: number;
  bx: number;
  bz: number;
  nx: number;
  nz: number;
}

/** Half the width of a gate's opening, in metres. */
const OPENING = 1.3;

/** East, west, south, north. */
const SIDES = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
] as const;

/** Builds a fence with a life of its own; false while nobody does, and then a plain one is drawn. */
export const fenceBuild = hook((_parts: FencePart[], _openings: Gate[]): boolean => false);

/** Fences in the land that the farm owns now, with a gate in the middle of each outer side. */
export function buildFence(): void {
  clearPlain();
  fenceObs.length = 0;
  gates.length = 0;
  const parts: FencePart[] = [];
  for (const key of owned) {
    const { cx, cz } = cellAt(key);
    const { x0, x1, z0, z1 } = cellRect(key);
    for (const [nx, nz] of SIDES) {
      if (owned.has(`${cx + nx},${cz + nz}`)) continue;
      const x = ((1 + nx) * x1 + (1 - nx) * x0) / 2;
      const z = ((1 + nz) * z1 + (1 - nz) * z0) / 2;
      const gap = nx ? { x: 0, z: OPENING } : { x: OPENING, z: 0 };
      const ends = nx ? { ax: x, az: z0, bx: x, bz: z1 } : { ax: x0, az: z, bx: x1, bz: z };
      parts.push({ ...ends, bx: x - gap.x, bz: z - gap.z, nx, nz });
      parts.push({ ...ends, ax: x + gap.x, az: z + gap.z, nx, nz });
      gates.push({ x, z, nx, nz });
    }
  }
  if (!fenceBuild(parts, gates)) plainFence(parts);
  buildSigns();
}

let plain: Instances[] = [];

function clearPlain() {
  plain.forEach(dropInst);
  plain = [];
}

/** Posts and two rails, for the eye and against walking through. */
function plainFence(parts: FencePart[]) {
  const spans = parts.map(({ ax, az, bx, bz }) => {
    const long = Math.hypot(bx - ax, bz - az);
    return { long, n: Math.max(1, Math.ceil(long / 1.5)) };
  });
  const all = spans.reduce((sum, { n }) => sum + n, 0);
  const posts = makeInst(gBox(0.18, 1.05, 0.18), 0x7a4a26, all + parts.length, true);
  const rails = makeInst(gBox(1, 0.1, 0.08), 0xa06a3c, all * 2, true);
  let post = 0;
  let rail = 0;
  parts.forEach(({ ax, az, bx, bz }, i) => {
    const { long, n } = spans[i] as { long: number; n: number };
    const turn = -Math.atan2(bz - az, bx - ax);
    const at = (k: number) => [ax + ((bx - ax) * k) / n, az + ((bz - az) * k) / n] as const;
    for (let k = 0; k <= n; k++) {
      const [x, z] = at(k);
      setInst(posts, post++, x, 0.52, z, 1, 1, 1);
      if (k === n) break;
      const [mx, mz] = at(k + 0.5);
      for (const y of [0.45, 0.82]) setInst(rails, rail++, mx, y, mz, long / n, 1, 1, turn);
    }
    fenceObs.push({
      rect: true,
      x0: Math.min(ax, bx) - 0.12,
      x1: Math.max(ax, bx) + 0.12,
      z0: Math.min(az, bz) - 0.12,
      z1: Math.max(az, bz) + 0.12,
    });
  });
  plain = [posts, rails];
  plain.forEach(finishInst);
}

let signs: Group[] = [];

/** Puts a sign before each piece of land that can be bought next. */
export function buildSigns(): void {
  for (const sign of signs) sign.removeFromParent();
  signs = [];
  drop(spots, (s) => s.id.startsWith('terreno:'));
  drop(obstacles, (o) => o.sign !== undefined);
  for (const key of SALE) {
    if (!buyable(key)) continue;
    const { cx, cz } = cellAt(key);
    // towards the farm
    const [nx, nz] = SIDES.find(([x, z]) => owned.has(`${cx + x},${cz + z}`)) ?? SIDES[0];
    // outside the fence, beside that side's gate
    const x = CELL * cx + (CELL / 2 - 2.4) * nx + (nz ? 3.4 : 0);
    const z = CELL * cz + (CELL / 2 - 2.4) * nz + (nx ? 3.4 : 0);
    const sign = saleSign();
    sign.position.set(x, 0, z);
    // it looks at the farm, and in the east and west half at the camera: nobody reads an edge
    sign.rotation.y = Math.atan2(nx, nz || 1);
    scene.add(sign);
    signs.push(sign);
    obstacles.push({ x, z, r: 0.15, sign: key });
    spots.push({
      id: `terreno:${key}`,
      x,
      z,
      r: 1.1,
      out: [-nx, -nz],
      label: `${LAND_NAMES[key]} à venda`,
      sub: landSignSub,
    });
  }
}

function drop<T>(list: T[], which: (item: T) => boolean) {
  for (let i = list.length - 1; i >= 0; i--) if (which(list[i] as T)) list.splice(i, 1);
}

const saleStrip = () => shared('saleStrip', () => new PlaneGeometry(1, 0.4));
let lettering: MeshStandardMaterial | undefined;

/** Lit a little from within: the sign's face mostly stands in its own shade. */
function saleText() {
  const word = signTexture('À VENDA', 256, 102, '#d2493f', '#fff6dc');
  return texMat(word, { emissive: 0xffffff, emissiveMap: word, emissiveIntensity: 0.4 });
}

function saleSign(): Group {
  lettering ??= saleText();
  const sign = new Group();
  const { wood, red } = mats();
  add(sign, gBox(0.12, 1.3, 0.12), wood, 0, 0.65, 0);
  add(sign, gBox(1.1, 0.6, 0.08), wood, 0, 1.25, 0.07);
  add(sign, gBox(0.9, 0.22, 0.02), red, 0, 1.3, 0.12, false);
  add(sign, saleStrip(), lettering, 0, 1.3, 0.131, false);
  return sign;
}

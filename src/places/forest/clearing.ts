import { Color, Float32BufferAttribute, Group, Mesh, RingGeometry } from 'three';
import { game } from '../../engine/core/game';
import { add, stdMat } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gCyl, gTorus } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { audio, tone } from '../../engine/sound/audio';
import { crownShape, rockShape } from '../../engine/world/wild-shapes';
import { type AreaDef, type Ground, toInnerWorld } from '../inner/areas';
import {
  ilhaBeam,
  ilhaBlocks,
  ilhaMat,
  ilhaMesh,
  ilhaPut,
  ilhaTint,
  type ScenePiece,
} from '../scenery/pieces';
import { bosqueChest } from './chest';
import { distanceOutside, distanceToForestPath, forestGround, OLD_TREE } from './ground';
import {
  addFern,
  addFlower,
  addGiantTrunk,
  addGrassTuft,
  addMossyStone,
  bosqueTree,
  bush,
  CROWN_CLUMPS,
  leafShape,
} from './growth';
import { createForestLight } from './light';
import {
  buildMushroom,
  distanceToPond,
  isPicked,
  MUSHROOMS,
  POND,
  pickNearbyMushrooms,
} from './mushrooms';

/** The forest while it is built. */
interface ForestParts {
  group: Group;
  ground: Ground;
  a: number;
  /** random generator with a fixed seed, so that the forest is the same on every device */
  r: () => number;
  /** solid pieces */
  P: ScenePiece[];
  /** leaves */
  L: ScenePiece[];
  /** glowing pieces */
  G: ScenePiece[];
}

const addObstacle = ({ ground, a }: ForestParts, x: number, z: number, r: number) =>
  ground.obs.push({ ...toInnerWorld(a, x, z), r });

/** Builds the hidden forest. */
export function buildBosqueScene(ground: Ground, def: AreaDef, a: number): void {
  const { group } = ground;
  const wood: ForestParts = { group, ground, a, r: mulberry32(4243), P: [], L: [], G: [] };
  ilhaPut(wood.P, forestGround(), 0xffffff, ilhaMat(0, 0, 0));
  plantGiants(wood);
  plantUndergrowth(wood);
  buildOldTree(wood);
  pond(wood);
  plantMeadow(wood);
  buildArch(wood);
  group.add(...ilhaBlocks(wood.P), ...ilhaBlocks(wood.L, 'leaf'), ilhaMesh(wood.G, 'glow'));

  const mushrooms = MUSHROOMS.map(({ x, z, s }, i) => {
    const g = buildMushroom();
    g.position.set(x, 0, z);
    g.scale.setScalar(s);
    g.rotation.set(0, 2.4 * i, 0.08 * Math.sin(5 * i));
    group.add(g);
    return g;
  });
  const chest = bosqueChest(ground, a);
  const light = createForestLight(group, a);
  def.light = light.hour;
  def.frame = (dt) => {
    pickNearbyMushrooms();
    mushrooms.forEach((g, i) => {
      g.visible = !isPicked(i);
    });
    light.frame(chest());
    playTwinkle(dt);
  };
  chest();
}

/** Plants the giant trees: in turn behind the clearing, left, right, and small ones in front, where the camera is. */
function plantGiants({ P, r }: ForestParts) {
  const rows = [
    () => [30 * r() - 15, -28 - 4 * r(), 1.3 + 0.7 * r()],
    () => [-17 - 4 * r(), 32 * r() - 26, 1.1 + 0.8 * r()],
    () => [17 + 4 * r(), 32 * r() - 26, 1.1 + 0.8 * r()],
    () => [(6 + 12 * r()) * (r() < 0.5 ? 1 : -1), 11 + 3 * r(), 0.55 + 0.2 * r()],
  ] as const;
  const taken: (readonly [x: number, z: number])[] = [];
  for (let i = 0; i < 46; i++) {
    for (let tries = 0; tries < 12; tries++) {
      const [x = 0, z = 0, s = 1] = rows[i % 4]?.() ?? [];
      if (tries < 11 && taken.some(([tx, tz]) => Math.hypot(tx - x, tz - z) < 2.4)) continue;
      taken.push([x, z]);
      // some trees around the clearing are much taller than the others
      const isTall = i % 4 < 3 && i % 5 < 2;
      bosqueTree(P, x, z, isTall ? 0.8 * s : s, r, isTall ? 5 + (i % 3) : 0);
      break;
    }
  }
}

function plantUndergrowth({ P, L, r }: ForestParts) {
  for (let i = 0; i < 230; i++) {
    const x = 52 * r() - 26;
    const z = 50 * r() - 36;
    const off = distanceOutside(x, z);
    if (off < 0.9 || off > 9 || (Math.abs(x) < 4 && z > 0)) continue;
    if (i % 2) bush(P, x, z, 0.5 + 0.6 * r(), r);
    else addFern(L, x, z, 1.2 + 0.5 * r(), r);
  }
}

function buildOldTree(wood: ForestParts) {
  const { group, r, P, G } = wood;
  const { x, z, s } = OLD_TREE;
  addGiantTrunk(P, x, z, 1.15 * s, r);
  const tree = new Group();
  const leaves = [0x3a8aff, 0x4fa4f4, 0x3f6fe0, 0x56b8ee].map((c, i) =>
    stdMat(c, { vertexColors: true, emissive: 0x1f5fc8, emissiveIntensity: 0.2 + 0.05 * i }),
  );
  CROWN_CLUMPS.forEach(([radius, y, dx, dz], i) => {
    const ball = add(tree, leafShape(), leaves[i] as (typeof leaves)[0], dx * s, y * s, dz * s);
    ball.scale.set(radius * s, 0.85 * radius * s, radius * s);
    ball.rotation.y = 6 * r();
  });
  tree.position.set(x, 0, z);
  group.add(mergeModel(tree));
  // hanging strands with glowing drops
  for (let k = 0; k < 16; k++) {
    const angle = k * 0.393 + 0.2 * r();
    const distance = s * (1.3 + 0.75 * r());
    const sx = x + distance * Math.cos(angle);
    const sz = z + distance * Math.sin(angle);
    const top = 2.7 * s;
    const low = s * (0.8 + 0.9 * r());
    ilhaBeam(P, gCyl(1, 1, 1, 4), 0x4f86b8, sx, top, sz, sx, low, sz, 0.018);
    ilhaPut(G, gCyl(0.03, 0.07, 0.2, 6), 0xa8e4ff, ilhaMat(sx, low - 0.08, sz));
  }
  addObstacle(wood, x, z, 1.1);
}

/** Returns the water's surface: dark in the middle, pale at the edge. */
function pondShape() {
  const shape = new RingGeometry(0, 1, 40, 6).rotateX(-Math.PI / 2);
  const points = shape.getAttribute('position');
  const deep = new Color(0x0b3a5e);
  const shoal = new Color(0x3a9fb0);
  const colours: number[] = [];
  for (let i = 0; i < points.count; i++) {
    const out = Math.hypot(points.getX(i), points.getZ(i));
    colours.push(
      ...deep
        .clone()
        .lerp(shoal, out ** 3)
        .toArray(),
    );
  }
  return shape.setAttribute('color', new Float32BufferAttribute(colours, 3));
}

function pond(wood: ForestParts) {
  const { group, P, G, r } = wood;
  const { x, z, long } = POND;
  const water = smooth(0xffffff, {
    vertexColors: true,
    emissive: 0x062c44,
    roughness: 0.12,
    metalness: 0.15,
  });
  const mirror = new Mesh(pondShape(), water);
  mirror.position.set(x, 0.035, z);
  mirror.scale.set(POND.r * long, 1, POND.r);
  group.add(mirror);
  const rim = ilhaMat(x, 0.02, z, long * POND.r, POND.r, 1, Math.PI / 2);
  ilhaPut(P, gTorus(1, 0.05, 40), 0x5f5a40, rim);

  const bank = (angle: number, distance: number) =>
    [x + distance * long * Math.cos(angle), z + distance * Math.sin(angle)] as const;
  for (let k = 0; k < 26; k++) {
    const [sx, sz] = bank(k * 0.2417 + 0.1 * r(), POND.r + 0.08 + 0.15 * r());
    const s = 0.18 + 0.2 * r();
    const grey = ilhaTint(0x8a958a, r, 0.12);
    ilhaPut(P, rockShape(), grey, ilhaMat(sx, 0.06, sz, s, 0.7 * s, s, 0, 6 * r()));
  }
  for (let k = 0; k < 10; k++) {
    const [sx, sz] = bank(3.6 + 0.26 * k + 0.15 * r(), POND.r - 0.12 - 0.25 * r());
    const height = 1 + 0.6 * r();
    const tip = [sx + 0.16 * (r() - 0.5), height, sz + 0.1] as const;
    ilhaBeam(P, gCyl(0.5, 1, 1, 5), 0x6aa85a, sx, 0, sz, ...tip, 0.03);
    ilhaPut(P, gCyl(0.055, 0.055, 0.3, 7), 0x7a4a2a, ilhaMat(tip[0], height, tip[2]));
  }
  for (let k = 0; k < 9; k++) {
    const [lx, lz] = bank(6.28 * r(), 0.9 + 1.9 * r());
    const s = 0.26 + 0.2 * r();
    const place = ilhaMat(lx, 0.075 + 0.002 * k, lz, s, 1, s, 0, 6 * r());
    ilhaPut(P, gCyl(1, 1, 0.02, 9), ilhaTint(0x4f9a58, r, 0.1), place);
    if (k % 3) continue;
    for (let n = 0; n < 6; n++) {
      const leaf = ilhaMat(lx, 0.13, lz, 0.06, 0.17, 0.06, 0.7, 1.047 * n);
      ilhaPut(P, crownShape(), 0xf4b4e4, leaf);
    }
    ilhaPut(G, gCyl(0.05, 0.05, 0.06, 6), 0xfff0b8, ilhaMat(lx, 0.2, lz));
  }
  for (const px of [5.2, 7.4, 9.6, 11.8]) addObstacle(wood, px, z, 1.6);
}

const PETAL_COLOURS = [0xff9bd4, 0xffffff, 0x9bc8ff, 0xffe27a];

function plantMeadow(wood: ForestParts) {
  const { P, L, G, r } = wood;
  for (let i = 0; i < 90; i++) {
    const x = 27 * r() - 13.5;
    const z = 31 * r() - 23.5;
    if (Math.hypot(x - POND.x, z - POND.z) < 4.2 || distanceToForestPath(x, z) < 0.7) continue;
    addGrassTuft(P, x, z, 1 + 0.7 * r(), r);
    if (i % 2) addFlower(P, G, x + 0.25, z + 0.15, PETAL_COLOURS[(i >> 1) % 4] as number, r);
    if (i % 4 === 0) addFern(L, x - 0.5, z, 1.2, r);
  }
  for (let i = 0; i < 9; i++) {
    const x = 25 * r() - 12.5;
    const z = 27 * r() - 21;
    if (distanceToPond(x, z) < 4.5 || distanceToForestPath(x, z) < 1.5) continue;
    addMossyStone(P, x, z, 0.5 + 0.5 * r(), r);
    addObstacle(wood, x, z, 0.6);
  }
  // stepping stones
  for (let z = 6; z > -19; z -= 1.25) {
    let x = -3;
    while (x < 3 && distanceToForestPath(x, z) > distanceToForestPath(x + 0.1, z)) x += 0.1;
    const s = 0.42 + 0.16 * r();
    const place = ilhaMat(x + 0.6 * (r() - 0.5), -0.015, z, s, 0.09, 0.78 * s, 0, 6 * r());
    ilhaPut(P, rockShape(), ilhaTint(0x566a60, r, 0.08), place);
  }
}

/**
 * Builds the arch at the exit: two tall stones with a third across. Its upper parts are higher than the player, because
 * only such parts are cut away where they would hide the player. Nothing hangs down in the middle.
 */
function buildArch(wood: ForestParts) {
  const { ground, a, P, r } = wood;
  const z = 8.4;
  for (const side of [-1, 1]) {
    const x = 1.85 * side;
    ilhaPut(P, rockShape(), 0x98a298, ilhaMat(x, 1.05, z, 0.56, 1.75, 0.52, 0, 0.5 * side));
    addMossyStone(P, 2.75 * side, z + 0.3, 0.6, r);
    addMossyStone(P, 2.5 * side, z - 0.6, 0.38, r);
  }
  ilhaPut(P, rockShape(), 0xa2aca0, ilhaMat(0, 2.78, z, 2.45, 0.36, 0.58, 0, 0.05, 0.025));
  for (let k = 0; k < 8; k++) {
    const x = -1.9 + 0.54 * k;
    const s = 0.28 + 0.16 * r();
    const moss = ilhaTint(0x5f9a48, r, 0.1);
    ilhaPut(P, crownShape(), moss, ilhaMat(x, 3.05, z + 0.2 * (r() - 0.5), 1.4 * s, 0.4 * s, s));
    const low = 2.3 - 0.9 * r();
    if (Math.abs(x) < 0.9) continue;
    ilhaBeam(P, gCyl(1, 0.4, 1, 4), moss, x, 2.9, z - 0.45, x + 0.1, low, z - 0.47, 0.035);
  }
  ground.spots.push({
    id: 'saida',
    ...toInnerWorld(a, 0, 8.7),
    r: 1.4,
    label: 'Sair do bosque',
    sub: 'Voltar para a fazenda',
  });
}

// --- sounds ---

/** Seconds until the next sound. */
const nextTwinkle = { left: 3 };

function playTwinkle(dt: number) {
  nextTwinkle.left -= dt;
  if (nextTwinkle.left > 0 || game.state === 'menu') return;
  nextTwinkle.left = 2 + 4 * Math.random();
  tone(1900 + 900 * Math.random(), 0.2, 'sine', 0.012, 2600, 0, audio.amb);
  tone(2400 + 700 * Math.random(), 0.15, 'sine', 0.01, 3000, 0.12, audio.amb);
}

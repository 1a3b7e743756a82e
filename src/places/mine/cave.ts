import {
  DodecahedronGeometry,
  Group,
  MeshBasicMaterial,
  type MeshStandardMaterial,
  Vector3,
} from 'three';
import { game } from '../../engine/core/game';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import type { Pos } from '../../engine/core/points';
import { mulberry32, pick } from '../../engine/core/random';
import { discGeo, gBox, gCone, gCyl, gTorus, sharedGeometry } from '../../engine/core/shapes';
import { glowSettings } from '../../engine/models/lamp';
import { mergeModel } from '../../engine/models/merge';
import { palette, smooth } from '../../engine/models/palette';
import { audio, tone } from '../../engine/sound/audio';
import { pushCircle } from '../../engine/world/solid';
import { isNight } from '../../farm/clock';
import {
  AREA,
  AREAS,
  type AreaDef,
  type AreaRoom,
  type Ground,
  inRect,
  mineDown,
  mineIn,
  mineUp,
  toInnerWorld,
} from '../inner/areas';
import { caveFloor } from './floor';
import { addRubble } from './rubble';
import { addGlitter, addPlayerLight, addShines, findLanterns, type LightSource } from './shine';
import { doorFrame, flickerLanterns, mineCart, mineLantern, mineProp, timber } from './timber';
import { addVeinModels } from './vein-models';
import { perim } from './veins';

/** A level of the mine while it is built. */
interface Cave {
  group: Group;
  ground: Ground;
  def: AreaDef;
  a: number;
  /** random generator with a fixed seed, so that the level is the same on every device */
  r: () => number;
  /** circles that the rocks of the walls must not cover: posts, rails, the way down */
  free: (Pos & { r: number })[];
}

/** Distance from the middle of a post to its corner, in metres. */
const POST_RADIUS = 0.19;
const keepFree = ({ free }: Cave, posts: readonly Pos[], r = POST_RADIUS) =>
  free.push(...posts.map(({ x, z }) => ({ x, z, r })));

const rock = () => sharedGeometry('cave-rock', () => new DodecahedronGeometry(1));
/** Horizontal radius of the rock's shape, in metres. */
const ROCK_RADIUS = 0.94;
const pebbles = palette({ a: [0x6a645b], b: [0x8a8478], c: [0x4f4a44] });

/** Builds the models, obstacles and spots of a level from its rooms. */
export function buildCave(ground: Ground, a: number): void {
  const def = AREAS[a];
  if (!def) return;
  const group = new Group();
  const cave: Cave = { group, ground, def, a, r: mulberry32(7331 + a), free: [] };
  ground.group.add(caveFloor(def));
  for (const room of def.rooms) {
    if (room.t === 't') furnishTunnel(cave, room);
    if (room.t === 'e') furnishBranch(cave, room);
    if (room.t === 'h') addLanterns(cave, room);
  }
  const day = buildExit(cave);
  if (def.down !== undefined) buildStairs(cave, def.down);
  if (a === AREA.nivel1) furnishEntrance(cave);
  else markWayDown(cave);
  if (a === AREA.nivel4) addTreasure(cave);
  buildWalls(cave);
  addGravel(cave);
  const shines = findLanterns(group, a);
  const glow = addCrystals(cave, shines);
  addRubble(group, def, a, cave.r, shines);
  ground.group.add(mergeModel({ group, glow }).group);
  addVeinModels(ground, a);
  const lights = [
    addShines(ground.group, shines),
    addGlitter(ground.group, a),
    addPlayerLight(ground.group, a),
  ];

  def.frame = (dt) => {
    playDrips(dt);
    flickerLanterns(game.time);
    for (const light of lights) light(game.time);
    glow.forEach((m, i) => {
      m.emissiveIntensity = 0.55 + 0.25 * Math.sin(1.6 * game.time + 1.3 * i);
    });
    if (day) day.opacity = isNight() ? 0.12 : 0.62;
  };
}

/** Seconds until the next sound of dripping water. */
const nextDrop = { left: 2 };

function playDrips(dt: number) {
  nextDrop.left -= dt;
  if (nextDrop.left > 0 || game.state !== 'playing') return;
  nextDrop.left = 2.5 + 4 * Math.random();
  const f = 1500 + 600 * Math.random();
  tone(f, 0.07, 'sine', 0.025, 900, 0, audio.amb);
  tone(f, 0.07, 'sine', 0.008, 900, 0.22, audio.amb); // echo
}

const addObstacle = ({ ground, a }: Cave, x: number, z: number, r: number) =>
  ground.obs.push({ ...toInnerWorld(a, x, z), r });

/**
 * Puts rocks along the sides of all rooms, except at passages. They are low in the south, where they could hide the
 * player.
 */
function buildWalls({ group, def, a, r, free }: Cave) {
  const tones = (def.walls ?? [0x5f5a52]).map((c) => stdMat(c, { roughness: 0.95 }));
  let n = 0;
  const stone = (x: number, z: number, s: number, height: number, low: boolean) => {
    const mesh = add(group, rock(), tones[n++ % tones.length] as MeshStandardMaterial);
    mesh.position.set(x, s * (low ? 0.25 : 0.55), z);
    for (const circle of free)
      pushCircle(mesh.position, ROCK_RADIUS * s, circle.x, circle.z, circle.r);
    mesh.scale.set(s, s * height, s);
    mesh.rotation.y = r() * Math.PI * 2;
    mesh.castShadow = false;
  };
  for (const { x0, x1, z0, z1 } of def.rooms) {
    for (const [ax, az, bx, bz, nx, nz] of [
      [x0, z0, x1, z0, 0, -1],
      [x0, z1, x1, z1, 0, 1],
      [x0, z0, x0, z1, -1, 0],
      [x1, z0, x1, z1, 1, 0],
    ] as const) {
      const steps = Math.max(1, Math.round(Math.hypot(bx - ax, bz - az) / 1.15));
      for (let k = 0; k <= steps; k++) {
        const px = ax + ((bx - ax) * k) / steps;
        const pz = az + ((bz - az) * k) / steps;
        const low = nz === 1 || pz > 5;
        const s = low ? 0.55 + 0.3 * r() : nz === -1 ? 1.25 + 0.7 * r() : 0.95 + 0.55 * r();
        const x = px + nx * 0.75 * s + (r() - 0.5) * 0.4;
        const z = pz + nz * 0.75 * s + (r() - 0.5) * 0.4;
        if (mineIn(x, z, 0.2, a)) continue; // a passage
        if (a === AREA.nivel1 && z > 9 && Math.abs(x) < 1.5) continue; // daylight enters here
        stone(x, z, s, low ? 0.7 : 1.25 + 0.5 * r(), low);
        const bx2 = px + nx * 2.6;
        const bz2 = pz + nz * 2.6;
        if (low || mineIn(bx2, bz2, 0.5, a)) continue;
        stone(bx2 + r() - 0.5, bz2 + r() - 0.5, 1.25 * s, 1.3, false);
      }
    }
  }
}

const halls = ({ rooms }: AreaDef) => rooms.filter(({ t }) => t === 'h');

function addGravel({ group, def, r }: Cave) {
  const tones = Object.values(pebbles());
  for (let n = 0; n < 140; n++) {
    const hall = pick(halls(def), r);
    if (!hall) return;
    const x = hall.x0 + 0.5 + r() * (hall.x1 - hall.x0 - 1);
    const z = hall.z0 + 0.5 + r() * (hall.z1 - hall.z0 - 1);
    const s = 0.12 * (0.6 + 1.2 * r());
    const stone = add(group, rock(), tones[n % 3] as MeshStandardMaterial, x, 0.02, z, false);
    stone.scale.set(s, s / 2, s);
    stone.rotation.y = 6 * r();
  }
}

const rails = palette({
  iron: [0x8b8f94, { metalness: 0.6, roughness: 0.4 }],
  sleeper: [0x5b3d24],
});

function layTrack(cave: Cave, z0: number, z1: number) {
  const { group } = cave;
  const { iron, sleeper } = rails();
  const length = z1 - z0;
  for (const x of [-0.45, 0.45])
    add(group, gBox(0.08, 0.06, length), iron, x, 0.09, (z0 + z1) / 2, false);
  for (let z = z1 - 0.4; z > z0 + 0.2; z -= 0.8) {
    add(group, gBox(1.3, 0.06, 0.22), sleeper, 0, 0.04, z, false);
    keepFree(cave, [{ x: 0, z }], 1.1);
  }
}

function furnishTunnel(cave: Cave, { z0, z1 }: AreaRoom) {
  layTrack(cave, z0, z1);
  for (let z = z1 - 1.2; z > z0 + 0.8; z -= 4.4) {
    keepFree(cave, mineProp(cave.group, 0, z, 3.6, 0));
  }
}

function furnishBranch(cave: Cave, { x0, x1, z0, z1 }: AreaRoom) {
  for (let x = x0 + 1.6; x < x1 - 0.8; x += 4.4) {
    keepFree(cave, mineProp(cave.group, x, (z0 + z1) / 2, z1 - z0, Math.PI / 2));
  }
}

/** Adds a lantern on a post. Its arm points west if `side` is 1, east if it is -1. */
function addLanternPost(group: Group, x: number, z: number, side: number): Group {
  const post = addGroup(group, [x, 0, z]);
  add(post, gBox(0.18, 2.6, 0.18), timber().wood, 0, 1.3, 0);
  add(post, gBox(0.7, 0.12, 0.12), timber().wood, -0.3 * side, 2.5, 0, false);
  mineLantern(post, -0.55 * side, 2.12, 0);
  return post;
}

/** Lays rails with low lanterns through the great halls, so that the player finds the way down. */
function markWayDown(cave: Cave) {
  const { group, def } = cave;
  const tunnels = def.rooms.filter(({ t }) => t === 't');
  tunnels.forEach(({ z0 }, i) => {
    const end = tunnels[i + 1]?.z1 ?? (def.down === undefined ? z0 - 9 : def.down + 2);
    layTrack(cave, end, z0);
    if (i === tunnels.length - 1 && def.down === undefined) {
      mineCart(group, 0, end + 0.8, 0, [0x8fe9ff, 0xbff4ff, 0x6fc8f0]);
      addObstacle(cave, 0, end + 0.8, 1);
    }
    for (let z = z0 - 4, side = 1; z > end + 2; z -= 6.5, side = -side) {
      addLanternPost(group, 1.7 * side, z, -side).scale.setScalar(0.6);
      addObstacle(cave, 1.7 * side, z, 0.25);
    }
  });
}

function addLanterns(cave: Cave, room: AreaRoom) {
  const { group, def } = cave;
  const { x0, x1, z0, z1 } = room;
  if (x1 - x0 < 12 || z1 - z0 < 8) return;
  for (const part of [0.33, 0.72]) {
    for (const side of [-1, 1]) {
      const x = side < 0 ? x0 + 0.6 : x1 - 0.6;
      const z = z0 + (z1 - z0) * part;
      if (def.rooms.some((other) => other !== room && inRect(x, z, other, 1))) continue;
      addLanternPost(group, x, z, side);
      keepFree(cave, [{ x, z }]);
    }
  }
}

const CRYSTAL_COLOURS = [0x7fd4ff, 0xc49bff, 0x8fffd0, 0xff9bd4];
/** Crystals of the first level: x, z and index of the colour. */
const FIRST_LEVEL_CRYSTALS = [
  [-11.6, -26.4, 0],
  [11.5, -26.6, 1],
  [-12.2, -14.2, 1],
  [12.1, -13.9, 0],
  [4.7, -25.8, 0],
] as const;

/** Adds clusters of crystals. Returns their materials, one for each colour, so that the glow can be animated. */
function addCrystals({ group, def, a, r }: Cave, shines: LightSource[]): MeshStandardMaterial[] {
  const glow = CRYSTAL_COLOURS.map((c) =>
    smooth(c, { emissive: c, emissiveIntensity: 0.7, roughness: 0.3, flatShading: true }),
  );
  const cluster = (x: number, z: number, tint: number) => {
    const color = CRYSTAL_COLOURS[tint % CRYSTAL_COLOURS.length] ?? 0;
    shines.push({ at: new Vector3(x, 0.5, z), color, size: 2.8 });
    for (let k = 0; k < 4; k++) {
      const width = 0.16 + 0.03 * k;
      const height = 0.7 + 0.25 * k;
      const mat = glow[tint % glow.length] as MeshStandardMaterial;
      const spike = add(
        group,
        gCone(width, height, 5),
        mat,
        x + 0.3 * (r() - 0.5),
        height / 2 - 0.05,
        z,
      );
      spike.position.z += 0.3 * (r() - 0.5);
      spike.rotation.set((r() - 0.5) * 0.9, r() * 6, (r() - 0.5) * 0.9);
      spike.castShadow = false;
    }
  };
  if (a === AREA.nivel1) for (const [x, z, tint] of FIRST_LEVEL_CRYSTALS) cluster(x, z, tint);
  else {
    let left = def.crystals ?? 4;
    for (let tries = 0; tries < 60 && left > 0; tries++) {
      const hall = pick(halls(def).slice(1), r);
      if (!hall) break;
      const { x, z } = perim(hall, 0.9, r() * 1000);
      if (def.rooms.some((other) => other !== hall && inRect(x, z, other, 1.8))) continue;
      cluster(x, z, left--);
    }
  }
  return glow;
}

/** Returns half of a level's name: "Nível 1" or "Galeria da entrada". */
const levelName = (a: number, half: 0 | 1) => AREAS[a]?.name.split(' · ')[half] ?? '';

/** Builds the exit. On the first level it returns the material of the daylight behind it. */
function buildExit(cave: Cave): MeshBasicMaterial | null {
  const { group, ground, a } = cave;
  const top = a === AREA.nivel1;
  keepFree(cave, doorFrame(group, 8.4));
  const sign = addGroup(group, [2.4, 0, 7.4], [0, -0.2, 0]);
  add(sign, gCyl(0.07, 0.08, 1.3, 8), timber().wood, 0, 0.65, 0);
  add(sign, gBox(0.9, 0.42, 0.08), timber().plank, 0, 1.25, 0.04);
  const arrow = add(sign, gCone(0.14, 0.3, 3), timber().pale, 0.02, 1.25, 0.1, false);
  arrow.rotation.z = Math.PI;
  addObstacle(cave, 2.4, 7.4, 0.25);
  ground.spots.push({
    id: 'saida',
    ...toInnerWorld(a, 0, 8.7),
    r: 1.3,
    label: top ? 'Saída da mina' : 'Subir',
    sub: top ? 'Voltar para a fazenda' : `Voltar para o ${levelName(mineUp(a), 0).toLowerCase()}`,
  });
  if (!top) return null;
  const day = new MeshBasicMaterial({ ...glowSettings(), color: 0xffdc96, fog: false });
  add(ground.group, discGeo(), day, 0, 0.06, 9.2, false).scale.setScalar(2.9);
  return day;
}

function buildStairs(cave: Cave, z: number) {
  const { group, ground, a } = cave;
  const { wood, dark, hole } = timber();
  keepFree(cave, doorFrame(group, z - 0.5));
  keepFree(cave, [{ x: 0, z: z - 1.4 }], 1.6);
  mineLantern(group, 0, 2.1, z - 0.5);
  add(group, gBox(2.2, 0.02, 1.9), hole, 0, 0.02, z - 1.4, false);
  for (const s of [-1, 1]) {
    add(group, gBox(0.16, 0.14, 2.1), wood, 1.16 * s, 0.07, z - 1.4, false);
    add(group, gBox(2.5, 0.14, 0.16), wood, 0, 0.07, z - 1.4 + s, false);
    const rail = add(group, gBox(0.09, 1.7, 0.09), dark, 0.32 * s, 0.35, z - 0.85, false);
    rail.rotation.x = -0.35;
  }
  for (let k = 0; k < 4; k++) {
    const rung = [z - 0.85 - 0.13 * (k - 1.5), 0.35 + 0.34 * (k - 1.2)] as const;
    add(group, gBox(0.66, 0.07, 0.07), wood, 0, rung[1], rung[0], false);
  }
  ground.spots.push({
    id: 'descer',
    ...toInnerWorld(a, 0, z - 1.3),
    r: 1.4,
    label: 'Descer',
    sub: `${levelName(mineDown(a), 1)} · pedra ainda mais dura`,
  });
}

function furnishEntrance(cave: Cave) {
  const { group } = cave;
  const { wood, plank, dark, rope } = timber();
  layTrack(cave, -18.9, -14.2);
  mineCart(group, 0, -18.4, 0, [0x3fb59a, 0xb5652e, 0x9c988f]);
  addObstacle(cave, 0, -18.4, 1);
  for (const [x, y, z, angle] of [
    [-7.9, 0, 7.1, 0.2],
    [-6.9, 0, 6.6, -0.15],
    [-7.4, 0.72, 6.9, 0.5],
  ] as const) {
    const crate = addGroup(group, [x, y, z], [0, angle, 0]);
    add(crate, gBox(0.78, 0.7, 0.78), plank, 0, 0.36, 0);
    for (const edge of [0.08, 0.64]) add(crate, gBox(0.84, 0.09, 0.84), wood, 0, edge, 0, false);
  }
  addObstacle(cave, -7.3, 6.8, 1);
  add(group, gCyl(0.36, 0.34, 0.9, 14), plank, 7.7, 0.45, 6.8);
  for (const y of [0.2, 0.7]) add(group, gCyl(0.38, 0.38, 0.07, 14), dark, 7.7, y, 6.8, false);
  addObstacle(cave, 7.7, 6.8, 0.6);
  for (const [r, y] of [
    [0.3, 0.05],
    [0.27, 0.13],
    [0.24, 0.21],
  ] as const) {
    add(group, gTorus(r, 0.055, 18), rope, 6.7, y, 7.2, false).rotation.x = Math.PI / 2;
  }
}

function addTreasure(cave: Cave) {
  const gold = [0xf2c230, 0xffd75a, 0xe0a81c];
  for (const [x, z, angle] of [
    [-4, -65.4, 0.3],
    [5, -64.8, -0.3],
  ] as const) {
    mineCart(cave.group, x, z, angle, gold);
    addObstacle(cave, x, z, 1);
  }
}

import {
  BufferAttribute,
  BufferGeometry,
  CircleGeometry,
  DoubleSide,
  Group,
  MeshStandardMaterial,
  Points,
  PointsMaterial,
} from 'three';
import { game } from '../../engine/core/game';
import { add, addGroup } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { view } from '../../engine/core/page';
import { gBox, sharedGeometry } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { glowSettings } from '../../engine/models/lamp';
import { blRig } from '../../engine/models/merge';
import { dusk } from '../../farm/building/lamps';
import { hourNow, isNight } from '../../farm/clock';
import { inside, player } from '../../farm/player';
import { SEASONS, seasonIdx } from '../../farm/seasons';
import { isRaining, rainStrength } from '../../farm/weather';

const VIDA_FIREFLIES = view.coarse ? 8 : 14;
const VIDA_BUTTERFLIES = view.coarse ? 5 : 9;

const randomBetween = (a: number, b: number) => a + (b - a) * Math.random();

/** A firefly or butterfly that circles around a place near the player. */
interface Flier {
  /** centre of its circle, in metres */
  ax: number;
  az: number;
  /** the circle has a centre */
  placed: boolean;
  /** height over the ground, in metres */
  y: number;
  /** radius of its circle, in metres */
  r: number;
  /** speed on the circle, in radians per second */
  sp: number;
  /** angle at which it began, in radians */
  ph: number;
  /** speed of its wing beats, or of its glow, in radians per second */
  beat: number;
}

/** Moves the circle to a random place between 4 and 4 + `range` metres from the player. */
function vidaNear(one: Flier, range: number): void {
  const a = randomBetween(0, 2 * Math.PI);
  const d = randomBetween(4, 4 + range);
  one.ax = player.pos.x + Math.cos(a) * d;
  one.az = player.pos.z + Math.sin(a) * d;
  one.placed = true;
}

/** Moves the circle near the player again if it is more than `far` metres away. */
function keepNear(one: Flier, far: number, range: number) {
  const { x, z } = player.pos;
  if (!one.placed || Math.hypot(one.ax - x, one.az - z) > far) vidaNear(one, range);
}

/** True if fireflies and butterflies can be shown: outdoors, without rain, and if the player doesn't mind motion. */
const isFlyingWeather = () =>
  !inside.indoors && !view.reduceMotion && !isRaining() && rainStrength() <= 0.3;

/** Moves a visibility smoothly towards 1 or 0. */
const fadeTowards = (now: number, wanted: boolean, dt: number) =>
  now + ((wanted ? 1 : 0) - now) * Math.min(1, 1.2 * dt);

// --- fireflies ---

export const makeFireflies = once(() => {
  const shape = new BufferGeometry();
  const part = () => new BufferAttribute(new Float32Array(VIDA_FIREFLIES * 3), 3);
  const pos = part();
  const col = part();
  shape.setAttribute('position', pos);
  shape.setAttribute('color', col);
  const glow = new PointsMaterial({
    ...glowSettings(),
    size: 1.7,
    vertexColors: true,
    fog: false,
    toneMapped: false,
  });
  const cloud = new Points(shape, glow);
  cloud.frustumCulled = false;
  cloud.raycast = () => {};
  scene.add(cloud);
  const all = Array.from(
    { length: VIDA_FIREFLIES },
    (): Flier => ({
      ax: 0,
      az: 0,
      placed: false,
      y: randomBetween(0.6, 2.2),
      r: randomBetween(1, 3.5),
      sp: randomBetween(0.25, 0.75),
      ph: randomBetween(0, 6.3),
      beat: randomBetween(0.6, 2),
    }),
  );
  return { cloud, pos, col, all };
});

/** Visibility of the fireflies (`fly`) and butterflies (`bf`), 0 to 1. */
export const visibility = { fly: 0, bf: 0 };

export function updateFireflies(dt: number): void {
  visibility.fly = fadeTowards(visibility.fly, dusk.n > 0.4 && isFlyingWeather(), dt);
  const shown = visibility.fly > 0.02;
  if (!shown && !visibility.fly) return;
  const { cloud, pos, col, all } = makeFireflies();
  cloud.visible = shown;
  const T = game.time;
  all.forEach((one, i) => {
    if (!shown) {
      one.placed = false;
      return;
    }
    keepNear(one, 22, 16);
    const { ax, az, y, r, sp, ph, beat } = one;
    const x = ax + r * Math.cos(T * sp + ph);
    const z = az + r * Math.sin(1.3 * T * sp + ph);
    pos.setXYZ(i, x, y + 0.3 * Math.sin(2 * T * sp + ph), z);
    const b = Math.max(0, Math.sin(T * beat + 3 * ph)) ** 2 * visibility.fly;
    col.setXYZ(i, b, b, 0.45 * b);
  });
  if (!shown) return;
  pos.needsUpdate = col.needsUpdate = true;
}

// --- butterflies ---

const BUTTERFLY_COLOURS = [0xffd24a, 0xff8fb8, 0xffffff, 0x8fd0ff, 0xffa24a];

/** Creates a material without shading, because light shines through such thin wings from both sides. */
const createWingMaterial = (emissive: number) =>
  new MeshStandardMaterial({ color: 0, emissive, side: DoubleSide, roughness: 1 });

/** The two lobes of a wing, in metres: distance from the body, place along the body, half the width, half the depth. */
const WING_LOBES = [
  [0.15, 0.045, 0.15, 0.085],
  [0.1, -0.065, 0.1, 0.07],
] as const;
const createLobe = () =>
  sharedGeometry('wing', () => new CircleGeometry(1, 9).rotateX(-Math.PI / 2));

const buildButterfly = (color: number) =>
  blRig(`butterfly ${color}`, () => {
    const group = new Group();
    const paint = createWingMaterial(color);
    const wing = (side: number) => {
      const hinge = addGroup(group);
      for (const [out, along, w, d] of WING_LOBES) {
        const lobe = add(hinge, createLobe(), paint, out * side, 0, along, false);
        lobe.scale.set(w, 1, d);
      }
      return hinge;
    };
    const wl = wing(-1);
    const wr = wing(1);
    add(group, gBox(0.03, 0.03, 0.13), createWingMaterial(0x3a2a1e), 0, 0, 0, false);
    return { group, wl, wr };
  });

const makeButterflies = once(() =>
  Array.from({ length: VIDA_BUTTERFLIES }, (_, i) => {
    const rig = buildButterfly(BUTTERFLY_COLOURS[i % BUTTERFLY_COLOURS.length] as number);
    scene.add(rig.group);
    const flier: Flier = {
      ax: 0,
      az: 0,
      placed: false,
      y: randomBetween(0.7, 1.8),
      r: randomBetween(2, 6),
      sp: randomBetween(0.5, 1.1),
      ph: randomBetween(0, 6.3),
      beat: randomBetween(9, 15),
    };
    return { ...rig, flier };
  }),
);

export function updateButterflies(dt: number): void {
  const h = hourNow();
  visibility.bf = fadeTowards(
    visibility.bf,
    !isNight() && h > 7 && h < 18 && isFlyingWeather(),
    dt,
  );
  const shown = visibility.bf > 0.05;
  if (!shown && visibility.bf < 0.001) return;
  const T = game.time;
  // fewer butterflies in seasons with fewer flowers
  const most = Math.round(VIDA_BUTTERFLIES * SEASONS[seasonIdx()].flowers);
  for (const [i, { group, wl, wr, flier }] of makeButterflies().entries()) {
    group.visible = shown && i < most;
    if (!group.visible) {
      flier.placed = false;
      continue;
    }
    keepNear(flier, 24, 14);
    const { ax, az, y, r, sp, ph, beat } = flier;
    const u = T * sp + ph;
    const x = ax + r * Math.cos(u) + 1.2 * Math.sin(2.3 * u);
    const z = az + r * Math.sin(1.2 * u);
    const dx = x - group.position.x;
    const dz = z - group.position.z;
    if (dx * dx + dz * dz > 1e-8) group.rotation.y = Math.atan2(dx, dz);
    group.position.set(x, y + 0.25 * Math.sin(3 * u), z);
    group.scale.setScalar(visibility.bf);
    const flap = 0.9 * Math.sin(T * beat + ph) + 0.15;
    wl.rotation.z = -flap;
    wr.rotation.z = flap;
  }
}

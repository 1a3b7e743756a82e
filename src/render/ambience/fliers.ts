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
import { glowMaterialSettings } from '../../engine/models/lamp';
import { blRig } from '../../engine/models/merge';
import { lampLight } from '../../farm/building/lamps';
import { hourNow, isNight } from '../../farm/clock';
import { inside, player } from '../../farm/player';
import { SEASONS, seasonIdx } from '../../farm/seasons';
import { isRaining, rainStrength } from '../../farm/weather';

/** Number of fireflies; fewer on phones, which are slower. */
const VIDA_FIREFLIES = view.isPhoneOrTablet ? 8 : 14;
/** Number of butterflies in the season with the most flowers; fewer on phones. */
const VIDA_BUTTERFLIES = view.isPhoneOrTablet ? 5 : 9;

const randomBetween = (min: number, max: number) => min + (max - min) * Math.random();

/** A firefly or butterfly that circles around a place near the player. */
interface Flier {
  /** centre of the circle on which it flies, in metres */
  centreX: number;
  centreZ: number;
  /** false until the circle has a centre */
  hasCentre: boolean;
  /** height over the ground, in metres */
  y: number;
  /** radius of its circle, in metres */
  radius: number;
  /** speed on the circle, in radians per second */
  speed: number;
  /** angle on the circle at time 0, in radians */
  startAngle: number;
  /** speed of its wing beats, or of its glow, in radians per second */
  beatSpeed: number;
}

/** Moves a flier's circle to a random place between 4 and 4 + `maxExtraDistance` metres from the player. */
function vidaNear(flier: Flier, maxExtraDistance: number): void {
  const angle = randomBetween(0, 2 * Math.PI);
  const distance = randomBetween(4, 4 + maxExtraDistance);
  flier.centreX = player.pos.x + Math.cos(angle) * distance;
  flier.centreZ = player.pos.z + Math.sin(angle) * distance;
  flier.hasCentre = true;
}

/** Moves a flier's circle near the player again if its centre is more than `maxDistance` metres away. */
function keepFlierNearPlayer(flier: Flier, maxDistance: number, maxExtraDistance: number) {
  const { x, z } = player.pos;
  if (!flier.hasCentre || Math.hypot(flier.centreX - x, flier.centreZ - z) > maxDistance)
    vidaNear(flier, maxExtraDistance);
}

/** True if fireflies and butterflies can be shown: outdoors, without rain, and if the system allows motion. */
const isFlyingWeather = () =>
  !inside.isAwayFromFarm && !view.prefersReducedMotion && !isRaining() && rainStrength() <= 0.3;

/** Returns the visibility for the next frame: a bit nearer to 1 if `isWanted`, otherwise to 0. */
const nextVisibility = (currentVisibility: number, isWanted: boolean, dt: number) =>
  currentVisibility + ((isWanted ? 1 : 0) - currentVisibility) * Math.min(1, 1.2 * dt);

// --- fireflies ---

export const makeFireflies = once(() => {
  const geometry = new BufferGeometry();
  const createAttribute = () => new BufferAttribute(new Float32Array(VIDA_FIREFLIES * 3), 3);
  const positions = createAttribute();
  const colours = createAttribute();
  geometry.setAttribute('position', positions);
  geometry.setAttribute('color', colours);
  const glowMaterial = new PointsMaterial({
    ...glowMaterialSettings(),
    size: 1.7,
    vertexColors: true,
    fog: false,
    toneMapped: false,
  });
  const points = new Points(geometry, glowMaterial);
  points.frustumCulled = false;
  points.raycast = () => {};
  scene.add(points);
  const fliers = Array.from(
    { length: VIDA_FIREFLIES },
    (): Flier => ({
      centreX: 0,
      centreZ: 0,
      hasCentre: false,
      y: randomBetween(0.6, 2.2),
      radius: randomBetween(1, 3.5),
      speed: randomBetween(0.25, 0.75),
      startAngle: randomBetween(0, 6.3),
      beatSpeed: randomBetween(0.6, 2),
    }),
  );
  return { points, positions, colours, fliers };
});

/** How visible all fireflies and all butterflies are, 0 to 1. */
export const flierVisibility = { fireflies: 0, butterflies: 0 };

export function updateFireflies(dt: number): void {
  flierVisibility.fireflies = nextVisibility(
    flierVisibility.fireflies,
    lampLight.brightness > 0.4 && isFlyingWeather(),
    dt,
  );
  const isShown = flierVisibility.fireflies > 0.02;
  if (!isShown && !flierVisibility.fireflies) return;
  const { points, positions, colours, fliers } = makeFireflies();
  points.visible = isShown;
  const time = game.time;
  fliers.forEach((flier, i) => {
    if (!isShown) {
      flier.hasCentre = false;
      return;
    }
    keepFlierNearPlayer(flier, 22, 16);
    const { centreX, centreZ, y, radius, speed, startAngle, beatSpeed } = flier;
    const x = centreX + radius * Math.cos(time * speed + startAngle);
    const z = centreZ + radius * Math.sin(1.3 * time * speed + startAngle);
    positions.setXYZ(i, x, y + 0.3 * Math.sin(2 * time * speed + startAngle), z);
    const brightness =
      Math.max(0, Math.sin(time * beatSpeed + 3 * startAngle)) ** 2 * flierVisibility.fireflies;
    colours.setXYZ(i, brightness, brightness, 0.45 * brightness);
  });
  if (!isShown) return;
  positions.needsUpdate = colours.needsUpdate = true;
}

// --- butterflies ---

const BUTTERFLY_COLOURS = [0xffd24a, 0xff8fb8, 0xffffff, 0x8fd0ff, 0xffa24a];

/** Creates a material without shading, because light shines through such thin wings from both sides. */
const createWingMaterial = (emissive: number) =>
  new MeshStandardMaterial({ color: 0, emissive, side: DoubleSide, roughness: 1 });

/**
 * The two lobes of a wing, in metres: distance of the lobe's centre from the body, its position along the body, and
 * half the lobe's size in these two directions.
 */
const WING_LOBES = [
  [0.15, 0.045, 0.15, 0.085],
  [0.1, -0.065, 0.1, 0.07],
] as const;
const createLobe = () =>
  sharedGeometry('wing', () => new CircleGeometry(1, 9).rotateX(-Math.PI / 2));

const buildButterfly = (colour: number) =>
  blRig(`butterfly ${colour}`, () => {
    const group = new Group();
    const wingMaterial = createWingMaterial(colour);
    const createWing = (side: number) => {
      const hinge = addGroup(group);
      for (const [distance, offset, width, depth] of WING_LOBES) {
        const lobe = add(hinge, createLobe(), wingMaterial, distance * side, 0, offset, false);
        lobe.scale.set(width, 1, depth);
      }
      return hinge;
    };
    const leftWing = createWing(-1);
    const rightWing = createWing(1);
    add(group, gBox(0.03, 0.03, 0.13), createWingMaterial(0x3a2a1e), 0, 0, 0, false);
    return { group, leftWing, rightWing };
  });

const makeButterflies = once(() =>
  Array.from({ length: VIDA_BUTTERFLIES }, (_, i) => {
    const rig = buildButterfly(BUTTERFLY_COLOURS[i % BUTTERFLY_COLOURS.length] as number);
    scene.add(rig.group);
    const flier: Flier = {
      centreX: 0,
      centreZ: 0,
      hasCentre: false,
      y: randomBetween(0.7, 1.8),
      radius: randomBetween(2, 6),
      speed: randomBetween(0.5, 1.1),
      startAngle: randomBetween(0, 6.3),
      beatSpeed: randomBetween(9, 15),
    };
    return { ...rig, flier };
  }),
);

export function updateButterflies(dt: number): void {
  const hour = hourNow();
  flierVisibility.butterflies = nextVisibility(
    flierVisibility.butterflies,
    !isNight() && hour > 7 && hour < 18 && isFlyingWeather(),
    dt,
  );
  const isShown = flierVisibility.butterflies > 0.05;
  if (!isShown && flierVisibility.butterflies < 0.001) return;
  const time = game.time;
  // fewer butterflies in seasons with fewer flowers
  const maxCount = Math.round(VIDA_BUTTERFLIES * SEASONS[seasonIdx()].flowerShare);
  for (const [i, { group, leftWing, rightWing, flier }] of makeButterflies().entries()) {
    group.visible = isShown && i < maxCount;
    if (!group.visible) {
      flier.hasCentre = false;
      continue;
    }
    keepFlierNearPlayer(flier, 24, 14);
    const { centreX, centreZ, y, radius, speed, startAngle, beatSpeed } = flier;
    const angle = time * speed + startAngle;
    const x = centreX + radius * Math.cos(angle) + 1.2 * Math.sin(2.3 * angle);
    const z = centreZ + radius * Math.sin(1.2 * angle);
    const dx = x - group.position.x;
    const dz = z - group.position.z;
    if (dx * dx + dz * dz > 1e-8) group.rotation.y = Math.atan2(dx, dz);
    group.position.set(x, y + 0.25 * Math.sin(3 * angle), z);
    group.scale.setScalar(flierVisibility.butterflies);
    const flap = 0.9 * Math.sin(time * beatSpeed + startAngle) + 0.15;
    leftWing.rotation.z = -flap;
    rightWing.rotation.z = flap;
  }
}

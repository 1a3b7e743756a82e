import {
  BufferAttribute,
  BufferGeometry,
  Color,
  type Group,
  InstancedMesh,
  Mesh,
  MeshBasicMaterial,
  Object3D,
  Points,
  PointsMaterial,
  Vector3,
} from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { lerp } from '../../engine/core/maths';
import { discGeo } from '../../engine/core/shapes';
import { glowMaterialSettings } from '../../engine/models/lamp';
import { player } from '../../farm/player';
import { AREA, AREAS } from '../inner/areas';
import { innerWorld, POINT_LIGHT_INTENSITIES } from '../inner/world';
import { isLanternGlass } from './timber';
import { ORE, ores } from './veins';

// Fake light: pools of light on the floor, halos around lamps, and the glitter of ore. They are transparent discs and
// points, because real lamps would make every rock slower to draw.

/** A source of light, in the level's coordinates. */
export interface LightSource {
  position: Vector3;
  colour: number;
  /** radius of the light on the floor, in metres */
  lightPoolRadius: number;
}

const LANTERN_LIGHT_COLOUR = 0xff9a48;
/** Colour of the light around the player, where it differs from that of the level's point lights. */
const PLAYER_LIGHT_COLOURS: Partial<Record<number, number>> = {
  [AREA.nivel1]: 0xffb060,
  [AREA.nivel2]: 0x93b0c4,
  [AREA.nivel3]: 0xffc22e,
  [AREA.nivel4]: 0xb084ff,
};

/**
 * Returns the lanterns of a level as sources of light. Must run before the level's meshes are merged, because then the
 * single lanterns can't be found any more.
 */
export function findLanterns(group: Group): LightSource[] {
  group.updateMatrixWorld(true);
  const lanterns: LightSource[] = [];
  group.traverse((part) => {
    if (!(part instanceof Mesh && isLanternGlass(part.material))) return;
    lanterns.push({
      colour: LANTERN_LIGHT_COLOUR,
      lightPoolRadius: 5,
      position: part.getWorldPosition(new Vector3()),
    });
  });
  return lanterns;
}

/** Creates points of light, whose positions and colours the caller sets. */
function createPoints(count: number, size: number) {
  const geometry = new BufferGeometry();
  for (const name of ['position', 'color']) {
    geometry.setAttribute(name, new BufferAttribute(new Float32Array(3 * count), 3));
  }
  const points = new Points(
    geometry,
    new PointsMaterial({ ...glowMaterialSettings(), size, vertexColors: true }),
  );
  points.frustumCulled = false;
  points.raycast = () => {}; // light can't be clicked
  return {
    points,
    positions: geometry.getAttribute('position'),
    colours: geometry.getAttribute('color'),
  };
}

const scratchColour = new Color();

/** Draws a pool of light and a halo for each source. Returns the function that makes them flicker. */
export function addLightPools(
  group: Group,
  lightSources: readonly LightSource[],
): (time: number) => void {
  const pools = new InstancedMesh(
    discGeo(),
    new MeshBasicMaterial(glowMaterialSettings()),
    lightSources.length,
  );
  pools.frustumCulled = false;
  pools.raycast = () => {}; // light can't be clicked
  const halos = createPoints(lightSources.length, 3.4);
  const disc = new Object3D();
  lightSources.forEach(({ position, colour, lightPoolRadius }, i) => {
    disc.position.set(position.x, 0.03 + 0.001 * (i % 8), position.z);
    disc.scale.setScalar(lightPoolRadius);
    disc.updateMatrix();
    pools.setMatrixAt(i, disc.matrix);
    pools.setColorAt(i, scratchColour.setHex(colour));
    halos.positions.setXYZ(i, position.x, position.y, position.z);
    halos.colours.setXYZ(i, scratchColour.r, scratchColour.g, scratchColour.b);
  });
  group.add(pools, halos.points);
  return (time) => {
    const flicker = 1 + 0.04 * Math.sin(2.7 * time) + 0.03 * Math.sin(7.9 * time);
    pools.material.opacity = 0.54 * flicker;
    (halos.points.material as PointsMaterial).opacity = 0.5 * flicker;
  };
}

/** Share of a point light's intensity that remains when it is right above the player. */
const OVERHEAD_LIGHT_SHARE = 0.35;
/** Distance from the player in metres at which a point light has its full intensity. */
const FULL_LIGHT_DISTANCE = 6;

/**
 * Adds the light around the player. The returned function moves it, and dims the point lights near the player, because
 * they would overexpose the player's hat.
 */
export function addPlayerLight(group: Group, areaIndex: number): () => void {
  const color = PLAYER_LIGHT_COLOURS[areaIndex] ?? AREAS[areaIndex]?.lightColour ?? 0xffffff;
  const pool = new Mesh(
    discGeo(),
    new MeshBasicMaterial({ ...glowMaterialSettings(), color, opacity: 0.3 }),
  );
  pool.scale.setScalar(8);
  pool.raycast = () => {}; // light can't be clicked
  group.add(pool);
  return () => {
    const { x, z } = player.pos;
    pool.position.set(x - group.position.x, 0.045, z - group.position.z);
    innerWorld().pointLights.forEach((lamp, i) => {
      const distance = Math.hypot(lamp.position.x - x, lamp.position.z - z);
      lamp.intensity =
        lightIntensity(POINT_LIGHT_INTENSITIES[i] ?? 0) *
        lerp(OVERHEAD_LIGHT_SHARE, 1, Math.min(1, distance / FULL_LIGHT_DISTANCE));
    });
  };
}

/** Number of glittering points on each vein of ore. */
const SPARKS_PER_VEIN = 3;
/** Speed at which the ore glitters, in radians per second. */
const GLITTER_SPEED = 0.9;

/** Makes the veins of a level glitter, except plain stone ("pedra"). Returns the function that animates it. */
export function addGlitter(group: Group, areaIndex: number): (time: number) => void {
  const veins = ores.filter((vein) => vein.areaIndex === areaIndex && vein.kind !== 'pedra');
  const { points, positions, colours } = createPoints(SPARKS_PER_VEIN * veins.length, 0.55);
  veins.forEach(({ x, z }, i) => {
    for (let sparkIndex = 0; sparkIndex < SPARKS_PER_VEIN; sparkIndex++) {
      const angle = 2.1 * sparkIndex + 1.3 * i;
      const height = 0.5 + 0.22 * sparkIndex;
      const distance = 0.72 - 0.16 * sparkIndex;
      const { x: originX, z: originZ } = group.position;
      positions.setXYZ(
        SPARKS_PER_VEIN * i + sparkIndex,
        x - originX + distance * Math.sin(angle),
        height,
        z - originZ + distance * Math.cos(angle),
      );
    }
  });
  group.add(points);
  return (time) => {
    veins.forEach(({ kind, stage }, i) => {
      scratchColour.setHex(ORE[kind]?.colour ?? 0).offsetHSL(0, 0, 0.15);
      for (let sparkIndex = 0; sparkIndex < SPARKS_PER_VEIN; sparkIndex++) {
        const flash = Math.sin(GLITTER_SPEED * time + 2.4 * i + 5.1 * sparkIndex);
        const brightness = stage === 'ore' && flash > 0 ? flash ** 24 : 0;
        colours.setXYZ(
          SPARKS_PER_VEIN * i + sparkIndex,
          scratchColour.r * brightness,
          scratchColour.g * brightness,
          scratchColour.b * brightness,
        );
      }
    });
    colours.needsUpdate = true;
  };
}

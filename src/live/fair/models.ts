import {
  CatmullRomCurve3,
  DoubleSide,
  Group,
  MeshBasicMaterial,
  TubeGeometry,
  Vector3,
} from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { discGeo, gCone, gCyl, gIco } from '../../engine/core/shapes';
import { glowMaterialSettings } from '../../engine/models/lamp';
import { mergeModel } from '../../engine/models/merge';

const woodMaterial = once(() => stdMat(0x7a5232));
const ropeMaterial = once(() => stdMat(0xf2e6c8));
/** Creates the material of a flag. It glows a little, since thin cloth lets the sun through. */
const createFlagMaterial = (color: number) =>
  stdMat(color, { side: DoubleSide, emissive: color, emissiveIntensity: 0.4 });

/** Adds a pole that stands on the ground and is a little thinner at its top. */
export const addPole = (parent: Group, x: number, z: number, height: number, radius: number) =>
  add(parent, gCyl(radius - 0.01, radius, height, 6), woodMaterial(), x, height / 2, z);

/** Adds ribbons around a pole, one in each colour. */
export function addRibbons(parent: Group, x: number, z: number, colours: readonly number[]): void {
  for (const [i, colour] of colours.entries())
    add(parent, gCyl(0.1, 0.1, 0.2, 6), createFlagMaterial(colour), x, 0.7 + 0.5 * i, z, false);
}

/** Creates a string of flags along the x axis. It is `length` metres long and sags by `sag` metres in its middle. */
export function flagString(
  length: number,
  colors: readonly number[],
  sag: number,
  size = 1,
): Group {
  const group = new Group();
  const segmentCount = Math.max(6, Math.round((2.4 * length) / size));
  const ropePoints = Array.from({ length: segmentCount + 1 }, (_, i) => {
    const progress = i / segmentCount;
    return new Vector3((progress - 0.5) * length, -Math.sin(Math.PI * progress) * sag, 0);
  });
  const ropeGeometry = new TubeGeometry(
    new CatmullRomCurve3(ropePoints),
    2 * segmentCount,
    0.02 * size,
    4,
  );
  add(group, ropeGeometry, ropeMaterial(), 0, 0, 0, false);
  const flagMaterials = colors.map(createFlagMaterial);
  for (const [i, { x, y }] of ropePoints.entries()) {
    const flagMaterial = flagMaterials[i % flagMaterials.length];
    if (!flagMaterial || i === 0 || i === segmentCount) continue;
    const flag = add(
      group,
      gCone(0.16 * size, 0.3 * size, 3),
      flagMaterial,
      x,
      y - 0.17 * size,
      0,
      false,
    );
    flag.rotation.x = Math.PI;
    flag.scale.z = 0.15;
  }
  return group;
}

/** Creates a bonfire: logs between stones, a flame, and its light on the ground. */
export const bonfire = () =>
  mergeModel(
    (() => {
      const group = new Group();
      const logMaterial = stdMat(0x6b4a2e);
      const stoneMaterial = stdMat(0x8a8780);
      for (let i = 0; i < 5; i++) {
        const angle = 1.26 * i;
        const logMesh = add(
          group,
          gCyl(0.09, 0.11, 1.1, 6),
          logMaterial,
          0.22 * Math.cos(angle),
          0.35,
          0.22 * Math.sin(angle),
        );
        logMesh.rotation.set(0.55 * Math.sin(angle), 0, -0.55 * Math.cos(angle));
      }
      for (const [x, z] of [
        [-0.5, 0],
        [0.5, 0],
        [0, -0.5],
        [0, 0.5],
        [-0.36, 0.36],
        [0.36, -0.36],
      ] as const) {
        add(group, gIco(0.16, 1), stoneMaterial, x, 0.1, z);
      }
      const flame = addGroup(group, [0, 0.45, 0]);
      const createGlowMaterial = (color: number, emissive: number, emissiveIntensity: number) =>
        stdMat(color, { emissive, emissiveIntensity });
      add(
        flame,
        gCone(0.32, 0.9, 7),
        createGlowMaterial(0xff8a2a, 0xff6a00, 1.4),
        0,
        0.4,
        0,
        false,
      );
      add(
        flame,
        gCone(0.18, 0.6, 7),
        createGlowMaterial(0xffe07a, 0xffc23a, 1.6),
        0,
        0.32,
        0.1,
        false,
      );
      const groundLightMaterial = new MeshBasicMaterial({
        ...glowMaterialSettings(),
        color: 0xff8a3a,
        fog: false,
        opacity: 0.5,
      });
      const groundLight = add(group, discGeo(), groundLightMaterial, 0, 0.05, 0, false);
      groundLight.scale.setScalar(5);
      return { group, flame, groundLight };
    })(),
  );
export type Bonfire = ReturnType<typeof bonfire>;

/** Makes a bonfire's flame flicker, or hides it if the fire isn't lit. */
export function animateBonfire(
  { flame, groundLight }: Pick<Bonfire, 'flame' | 'groundLight'>,
  isLit: boolean,
  time: number,
  phase = 0,
) {
  flame.visible = groundLight.visible = isLit;
  if (!isLit) return;
  const flicker = 1 + 0.08 * Math.sin(13 * time) + 0.06 * Math.sin(7.3 * time);
  flame.scale.set(flicker, 1 + 0.12 * Math.sin(9 * time + phase), flicker);
}

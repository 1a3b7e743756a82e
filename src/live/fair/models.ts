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
import { glowSettings } from '../../engine/models/lamp';
import { mergeModel } from '../../engine/models/merge';

const wood = once(() => stdMat(0x7a5232));
const rope = once(() => stdMat(0xf2e6c8));
/** Creates the material of a flag. It glows a little, since thin cloth lets the sun through. */
const createFlagMaterial = (color: number) =>
  stdMat(color, { side: DoubleSide, emissive: color, emissiveIntensity: 0.4 });

/** Adds a pole that stands on the ground and is a little thinner at its top. */
export const addPole = (parent: Group, x: number, z: number, height: number, r: number) =>
  add(parent, gCyl(r - 0.01, r, height, 6), wood(), x, height / 2, z);

/** Creates a string of small flags along the x axis, `length` metres long. It sags by `sag` metres in its middle. */
export function flagString(
  length: number,
  colours: readonly number[],
  sag: number,
  size = 1,
): Group {
  const group = new Group();
  const n = Math.max(6, Math.round((2.4 * length) / size));
  const at = Array.from({ length: n + 1 }, (_, i) => {
    const u = i / n;
    return new Vector3((u - 0.5) * length, -Math.sin(Math.PI * u) * sag, 0);
  });
  const line = new TubeGeometry(new CatmullRomCurve3(at), 2 * n, 0.02 * size, 4);
  add(group, line, rope(), 0, 0, 0, false);
  const cloths = colours.map(createFlagMaterial);
  for (const [i, { x, y }] of at.entries()) {
    const cloth = cloths[i % cloths.length];
    if (!cloth || i === 0 || i === n) continue;
    const piece = add(
      group,
      gCone(0.16 * size, 0.3 * size, 3),
      cloth,
      x,
      y - 0.17 * size,
      0,
      false,
    );
    piece.rotation.x = Math.PI;
    piece.scale.z = 0.15;
  }
  return group;
}

/** Creates a bonfire: logs between stones, a flame, and its light on the ground. */
export const bonfire = () =>
  mergeModel(
    (() => {
      const group = new Group();
      const log = stdMat(0x6b4a2e);
      const stone = stdMat(0x8a8780);
      for (let i = 0; i < 5; i++) {
        const a = 1.26 * i;
        const one = add(
          group,
          gCyl(0.09, 0.11, 1.1, 6),
          log,
          0.22 * Math.cos(a),
          0.35,
          0.22 * Math.sin(a),
        );
        one.rotation.set(0.55 * Math.sin(a), 0, -0.55 * Math.cos(a));
      }
      for (const [x, z] of [
        [-0.5, 0],
        [0.5, 0],
        [0, -0.5],
        [0, 0.5],
        [-0.36, 0.36],
        [0.36, -0.36],
      ] as const) {
        add(group, gIco(0.16, 1), stone, x, 0.1, z);
      }
      const flame = addGroup(group, [0, 0.45, 0]);
      const glow = (color: number, emissive: number, emissiveIntensity: number) =>
        stdMat(color, { emissive, emissiveIntensity });
      add(flame, gCone(0.32, 0.9, 7), glow(0xff8a2a, 0xff6a00, 1.4), 0, 0.4, 0, false);
      add(flame, gCone(0.18, 0.6, 7), glow(0xffe07a, 0xffc23a, 1.6), 0, 0.32, 0.1, false);
      const light = new MeshBasicMaterial({
        ...glowSettings(),
        color: 0xff8a3a,
        fog: false,
        opacity: 0.5,
      });
      const shine = add(group, discGeo(), light, 0, 0.05, 0, false);
      shine.scale.setScalar(5);
      return { group, flame, shine };
    })(),
  );
export type Bonfire = ReturnType<typeof bonfire>;

/** Lets a bonfire's flame flicker, or hides it. */
export function animateBonfire(
  { flame, shine }: Pick<Bonfire, 'flame' | 'shine'>,
  lit: boolean,
  time: number,
  phase = 0,
) {
  flame.visible = shine.visible = lit;
  if (!lit) return;
  const f = 1 + 0.08 * Math.sin(13 * time) + 0.06 * Math.sin(7.3 * time);
  flame.scale.set(f, 1 + 0.12 * Math.sin(9 * time + phase), f);
}

import type { Material, Object3D } from 'three';
import { add, stdMat } from '../core/meshes';
import { gBox, gIco } from '../core/shapes';

export interface HouseMats {
  beam: Material;
  /** shutters and the porch awning */
  accent: Material;
  roof: Material;
  /** ridge, a darker tone of the roof */
  ridge: Material;
  plaster: Material;
}

/** New glass that shimmers a little by itself. */
export const windowGlass = () => stdMat(0xbfe3f2, { emissive: 0x3a5060, emissiveIntensity: 0.25 });

const BLOSSOMS = [0xf06a8a, 0xf5d04a, 0xffffff, 0xf08a3a];

/** A window centred at (x, y, z) that looks to +z, with shutters and perhaps a box of flowers. */
export function houseWindow(
  group: Object3D,
  x: number,
  y: number,
  z: number,
  shutter: Material,
  flowers: boolean,
): void {
  const frame = stdMat(0x6b4426);
  const glass = windowGlass();
  add(group, gBox(0.66, 0.56, 0.08), frame, x, y, z);
  add(group, gBox(0.52, 0.42, 0.1), glass, x, y, z, false);
  add(group, gBox(0.04, 0.42, 0.12), frame, x, y, z, false);
  add(group, gBox(0.52, 0.04, 0.12), frame, x, y, z, false);
  for (const side of [-1, 1]) {
    add(group, gBox(0.2, 0.54, 0.06), shutter, x + side * 0.43, y, z + 0.02);
    for (const slat of [-0.15, 0, 0.15]) {
      add(group, gBox(0.14, 0.035, 0.08), shutter, x + side * 0.43, y + slat, z + 0.02, false);
    }
  }
  if (!flowers) return;
  add(group, gBox(0.7, 0.14, 0.22), stdMat(0x9a5a2e), x, y - 0.4, z + 0.12);
  const green = stdMat(0x4f9a36);
  const petals = BLOSSOMS.map((colour) => stdMat(colour));
  for (let k = 0; k < 5; k++) {
    const at = x + (k - 2) * 0.13;
    const high = k % 2 ? 0.04 : 0;
    add(group, gIco(0.085), green, at, y - 0.32 + high / 2, z + 0.12, false);
    add(group, gIco(0.055, 1), petals[k % 4] as Material, at, y - 0.24 + high, z + 0.16, false);
  }
}

/** A small lantern on a wall that looks to +z. It always glows: nothing switches it. */
export function wallLantern(group: Object3D, x: number, y: number, z: number): void {
  const dark = stdMat(0x2b2724);
  const glow = stdMat(0xffe2a0, { emissive: 0xffb24a, emissiveIntensity: 0.9 });
  add(group, gBox(0.05, 0.05, 0.14), dark, x, y + 0.17, z + 0.07, false);
  add(group, gBox(0.16, 0.04, 0.16), dark, x, y + 0.11, z + 0.12, false);
  add(group, gBox(0.11, 0.18, 0.11), glow, x, y, z + 0.12, false);
  add(group, gBox(0.14, 0.03, 0.14), dark, x, y - 0.105, z + 0.12, false);
}

import {
  Color,
  type ColorRepresentation,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
} from 'three';
import { stdMat } from '../core/meshes';
import { once } from '../core/once';

type MaterialSettings = readonly [color: number, extra?: MeshStandardMaterialParameters];

/**
 * Returns a function that creates the named materials at its first call, and returns the same ones ever after. All
 * models share them, so a part that changes colour needs a material of its own.
 */
export const sharedMaterials = <R extends Record<string, MaterialSettings>>(
  settingsByName: R,
  createMaterial = stdMat,
) =>
  once(() => {
    const materials = Object.entries<MaterialSettings>(settingsByName).map(([name, settings]) => [
      name,
      createMaterial(...settings),
    ]);
    return Object.fromEntries(materials) as { [name in keyof R]: MeshStandardMaterial };
  });

/** Settings that mark a material as a plant's, so that frost covers it in winter. */
export const PLANT_MATERIAL_SETTINGS = { userData: { isPlant: true } };

/** The materials of everything built on the farm. */
export const mats = sharedMaterials({
  wood: [0x8a5a33],
  darkWood: [0x6b4426],
  plank: [0x9a6a3c],
  tile: [0xb8432f],
  iron: [0x9aa3ab, { metalness: 0.5, roughness: 0.4 }],
  brass: [0xe9c46a],
  can: [0x4f9a6a, { metalness: 0.3, roughness: 0.4 }],
  sack: [0xc9a46a],
  steel: [0xe6edf3, { metalness: 0.65, roughness: 0.25, emissive: 0x1c2a38 }],
  gold: [0xe9c46a, { metalness: 0.55, roughness: 0.35 }],
  straw: [0xe8c872],
  band: [0x8a3a2a],
  white: [0xf7f3ea],
  red: [0xd2493f],
  orange: [0xf0a030],
  pink: [0xf2a7a0],
  leaf: [0x4f9a36],
  darkLeaf: [0x3b7a2a],
  carrot: [0xf08a24],
  corn: [0xf2d04a],
  stalk: [0x7ea844],
  pumpkin: [0xe8762b],
  brown: [0x6b4a2f],
  egg: [0xf6ead2],
  milk: [0xffffff],
  cap: [0x4aa3d8],
});

/** More materials for crops: strawberry, tomato, sunflower, cassava and coffee. */
export const cropMats = sharedMaterials({
  strawberry: [0xe5394a, { roughness: 0.5 }],
  yellowPetal: [0xffe27a],
  whitePetal: [0xffffff],
  tomato: [0xe8432f, { roughness: 0.45 }],
  greenTomato: [0x8cc152, { roughness: 0.5 }],
  sun: [0xf7c623], // petals of the sunflower
  disc: [0x6b3d1e], // middle of the sunflower
  root: [0xb07a45],
  rootInside: [0xf3e6c8],
  cherry: [0xb3261e, { roughness: 0.45 }],
  greenCherry: [0x7fae3e],
  bush: [0x2f7a3a],
  stick: [0xa07a4a],
});

/** Creates a smooth-shaded material, for people, animals and everything round. */
export const smooth = (color: ColorRepresentation, settings?: MeshStandardMaterialParameters) =>
  new MeshStandardMaterial({ color, roughness: 0.78, metalness: 0, ...settings });

/** Creates a smooth-shaded material that glows a little, so that faces and house fronts aren't grey at noon. */
export const brightMat = (
  color: number,
  emissiveIntensity: number,
  settings?: MeshStandardMaterialParameters,
) => smooth(color, { emissive: color, emissiveIntensity, ...settings });

const mixedColour = new Color();
/** Returns the colour with each channel multiplied by `factor`. */
export const darker = (color: number, factor: number) =>
  mixedColour.setHex(color).multiplyScalar(factor).getHex();

const white = new Color(0xffffff);
/** Returns the colour mixed with white; `whiteShare` is from 0 to 1. */
export const lighter = (color: number, whiteShare: number) =>
  mixedColour.setHex(color).lerp(white, whiteShare).getHex();

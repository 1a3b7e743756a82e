import {
  AdditiveBlending,
  EqualStencilFunc,
  Group,
  MeshBasicMaterial,
  Sprite,
  SpriteMaterial,
} from 'three';
import { add, GROUND_STENCIL, stdMat } from '../core/meshes';
import { once } from '../core/once';
import { discGeo, gBox } from '../core/shapes';
import { paintTexture } from '../core/textures';
import { blRig } from './merge';
import { mats } from './palette';

/** A soft round glow, white and fading out to its rim. */
export const glowTexture = once(() =>
  paintTexture(128, 128, (context) => {
    const glow = context.createRadialGradient(64, 64, 0, 64, 64, 64);
    for (const [position, alpha] of [
      [0, 1],
      [0.18, 0.78],
      [0.45, 0.34],
      [0.75, 0.08],
      [1, 0],
    ] as const) {
      glow.addColorStop(position, `rgba(255, 255, 255, ${alpha})`);
    }
    context.fillStyle = glow;
    context.fillRect(0, 0, 128, 128);
  }),
);

/** Returns the settings of a material that imitates light: it brightens whatever is behind it. */
export const glowMaterialSettings = () => ({
  map: glowTexture(),
  transparent: true,
  blending: AdditiveBlending,
  depthWrite: false,
});

/** Height in metres of the discs that imitate light on the ground: just above the soil of beds. */
export const GROUND_GLOW_Y = 0.17;

/**
 * Material settings of these discs: they brighten only the ground (`GROUND_STENCIL`), not the boots of a player who
 * stands in the light.
 */
export const GROUND_GLOW_SETTINGS = { ...GROUND_STENCIL, stencilFunc: EqualStencilFunc };

/** Returns an unlit lamp post. At night the caller brightens `bulb`, `halo` and `groundGlow`. */
export const buildLamp = () =>
  blRig('luminaria', () => {
    const group = new Group();
    const { brown, iron } = mats();
    add(group, gBox(0.14, 2, 0.14), brown, 0, 1);
    add(group, gBox(0.5, 0.1, 0.1), brown, 0.22, 1.95);
    add(group, gBox(0.07, 0.36, 0.07), brown, 0.14, 1.82, 0, false).rotation.z = -0.75;

    const bulb = stdMat(0xffe2a0, { emissive: 0xffb84a, emissiveIntensity: 0.2 });
    add(group, gBox(0.34, 0.06, 0.34), iron, 0.4, 1.86);
    add(group, gBox(0.24, 0.3, 0.24), bulb, 0.4, 1.66, 0, false);
    add(group, gBox(0.3, 0.05, 0.3), iron, 0.4, 1.49);
    for (const x of [0.28, 0.52]) {
      for (const z of [-0.12, 0.12]) add(group, gBox(0.03, 0.32, 0.03), iron, x, 1.67, z, false);
    }

    const glowOptions = { ...glowMaterialSettings(), opacity: 0 };
    const groundMaterial = new MeshBasicMaterial({
      color: 0xffa050,
      ...glowOptions,
      ...GROUND_GLOW_SETTINGS,
    });
    const groundGlow = add(group, discGeo(), groundMaterial, 0.2, GROUND_GLOW_Y, 0, false);
    groundGlow.scale.setScalar(8.5);
    const halo = new Sprite(new SpriteMaterial({ color: 0xffd08a, ...glowOptions }));
    halo.position.set(0.4, 1.66, 0);
    halo.scale.setScalar(2.8);
    group.add(halo);
    return { group, bulb, groundGlow, halo };
  });

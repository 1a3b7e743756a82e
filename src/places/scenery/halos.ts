import {
  AdditiveBlending,
  type BufferGeometry,
  type Group,
  type Mesh,
  MeshBasicMaterial,
  Sprite,
  SpriteMaterial,
} from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { discGeo } from '../../engine/core/shapes';
import { glowTexture } from '../../engine/models/lamp';

/** The shine around a lamp or a fire, seen only by night. */
interface Halo {
  h: Sprite | Mesh<BufferGeometry, MeshBasicMaterial>;
  /** its share of a full shine */
  k: number;
  /** its place */
  a: number;
  /** of its flicker, in radians */
  ph: number;
  /** the stage of the island's repair from which it may shine */
  st: number;
}

const halos: Halo[] = [];

export function ilhaHalo(
  group: Group,
  a: number,
  x: number,
  y: number,
  z: number,
  s = 2.2,
  color = 0xffc870,
  st = 0,
): void {
  const light = { map: glowTexture(), blending: AdditiveBlending, transparent: true };
  const h = new Sprite(new SpriteMaterial({ ...light, color, opacity: 0, depthWrite: false }));
  h.position.set(x, y, z);
  h.scale.setScalar(s);
  h.visible = false;
  group.add(h);
  halos.push({ h, a, ph: halos.length * 2.4, st, k: 1 });
}

/** The light that a lamp throws on the ground around it, `r` metres wide. */
export function lightPool(group: Group, a: number, x: number, z: number, r: number, st = 0): void {
  const light = { map: glowTexture(), blending: AdditiveBlending, transparent: true, opacity: 0 };
  const h = add(group, discGeo(), new MeshBasicMaterial({ color: 0xff9a48, ...light }), x, 0.05, z);
  h.material.depthWrite = false;
  h.castShadow = h.visible = false;
  h.renderOrder = 3;
  h.scale.setScalar(r);
  halos.push({ h, a, ph: halos.length * 2.4, st, k: 0.7 });
}

/** Lets the lamps of a place shine by the share of night, 0 to 1. */
export function shineHalos(a: number, night: number, stage = 0): void {
  const { time } = game;
  for (const halo of halos) {
    if (halo.a !== a) continue;
    const { h, ph, st, k } = halo;
    const flicker = 0.06 * Math.sin(7 * time + ph) + 0.04 * Math.sin(13 * time + ph);
    h.material.opacity = st > stage ? 0 : k * night * (0.62 + flicker);
    h.visible = h.material.opacity > 0.01;
  }
}

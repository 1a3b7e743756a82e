import { DodecahedronGeometry, Group, type Object3D } from 'three';
import { hook } from '../../engine/core/hook';
import { add } from '../../engine/core/meshes';
import { gCone, sharedGeometry } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { type Ground, toInnerWorld } from '../inner/areas';
import { ORE, ores, setOreVisual } from './veins';

const rock = (r: number) => sharedGeometry(`vein${r}`, () => new DodecahedronGeometry(r));
/** Emissive colour of the ore by kind. */
const GLOW_COLOURS: Record<string, number> = {
  ouro: 0x5a4000,
  cobre: 0x0d3a30,
  ferro: 0x2a1206,
  diamante: 0x2a7f9a,
};

/** Creates the model of a vein. Other modules add models for their kinds. */
export const oreModel = hook((kind: string): Object3D => {
  return blRig(`veio ${kind}`, () => {
    const group = new Group();
    const grey = (c: number) => smooth(c, { flatShading: true, roughness: 0.95 });
    if (kind === 'pedra') {
      add(group, rock(0.82), grey(0x9c988f), 0, 0.42, 0).scale.y = 0.78;
      add(group, rock(0.45), grey(0x8a867e), 0.72, 0.2, 0.28).scale.y = 0.7;
    } else add(group, rock(0.75), grey(0x77736c), 0, 0.42, 0).scale.y = 0.9;
    const { vein = 0xffffff } = ORE[kind] ?? {};
    const bits = smooth(vein, {
      flatShading: true,
      roughness: 0.35,
      metalness: kind === 'ouro' ? 0.5 : 0.15,
      emissive: GLOW_COLOURS[kind] ?? 0,
    });
    const n = kind === 'pedra' ? 3 : 5;
    for (let k = 0; k < n; k++) {
      const a = (k / n) * Math.PI * 2 + 0.5;
      const height = 0.45 + 0.22 * (k % 3);
      const out = 0.66 - 0.25 * (k % 3 === 2 ? 1 : 0);
      const bit = add(group, rock(kind === 'pedra' ? 0.1 : 0.2), bits);
      bit.position.set(Math.sin(a) * out, height, Math.cos(a) * out);
      bit.rotation.set(k, 2 * k, 0);
    }
    const spikes = (c: number, glow: number, count: number, height: number) => {
      const mat = smooth(c, { flatShading: true, roughness: 0.25, emissive: glow });
      for (let k = 0; k < count; k++) {
        const a = (k / count) * Math.PI * 2;
        const spike = add(
          group,
          gCone(0.11, height, 5),
          mat,
          Math.sin(a) * 0.2,
          1,
          Math.cos(a) * 0.2,
        );
        spike.rotation.set(0.45 * Math.cos(a), 0, -0.45 * Math.sin(a));
      }
    };
    if (kind === 'diamante') spikes(0xd8fbff, 0x3fa9c8, 4, 0.62);
    if (kind === 'cobre') spikes(0xc8743a, 0, 2, 0.36);
    return { group };
  }).group;
});

/** Scale of the models by kind; 1 for all others. */
const MODEL_SCALE: Record<string, number> = { ouro: 1.05, diamante: 1.1 };

setOreVisual.answer((o) => {
  const { g, kind, stage, hp, max, shake, a } = o;
  if (!g) return;
  g.visible = stage === 'ore';
  g.scale.setScalar((MODEL_SCALE[kind] ?? 1) * (0.86 + (0.14 * hp) / max));
  g.position.x = o.x - toInnerWorld(a, 0, 0).x + 0.05 * Math.sin(70 * shake);
});

/** Adds the models of a place's veins. */
export function addVeinModels(ground: Ground, a: number): void {
  ores.forEach((o, i) => {
    if (o.a !== a) return;
    o.g = oreModel(o.kind);
    const { x, z } = ground.group.position;
    o.g.position.set(o.x - x, 0, o.z - z);
    o.g.rotation.y = 1.7 * i;
    ground.group.add(o.g);
    setOreVisual(o);
  });
}

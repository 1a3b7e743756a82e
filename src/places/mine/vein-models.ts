/*
 * Builds the models of ore veins from rocks, lumps and spikes, and keeps them in step with the
 * state of their veins. addVeinModels stores a model in each vein of a level, which must be in
 * `ores` by then. From that point the answer given to `setOreVisual` can show blows, trembling and
 * breaking; for a vein without a model it returns at once.
 */
import { DodecahedronGeometry, Group, type Object3D } from 'three';
import { hook } from '../../engine/core/hook';
import { add } from '../../engine/core/meshes';
import { gCone, sharedGeometry } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { type AreaContents, areaToWorld } from '../inner/areas';
import { ORE, ores, setOreVisual } from './veins';

/**
 * The radius is part of the shared name, so that rocks of different sizes don't get the same
 * geometry.
 */
const rockGeometry = (radius: number) =>
  sharedGeometry(`vein${radius}`, () => new DodecahedronGeometry(radius));
/** Emissive colour of the ore by kind. */
const GLOW_COLOURS: Record<string, number> = {
  ouro: 0x5a4000,
  cobre: 0x0d3a30,
  ferro: 0x2a1206,
  diamante: 0x2a7f9a,
};

/** Creates the model of a vein. Other modules add models for their kinds. */
export const oreModel = hook((veinKind: string): Object3D => {
  return blRig(`veio ${veinKind}`, () => {
    const group = new Group();
    const createGreyMaterial = (colour: number) =>
      smooth(colour, { flatShading: true, roughness: 0.95 });
    if (veinKind === 'pedra') {
      add(group, rockGeometry(0.82), createGreyMaterial(0x9c988f), 0, 0.42, 0).scale.y = 0.78;
      add(group, rockGeometry(0.45), createGreyMaterial(0x8a867e), 0.72, 0.2, 0.28).scale.y = 0.7;
    } else add(group, rockGeometry(0.75), createGreyMaterial(0x77736c), 0, 0.42, 0).scale.y = 0.9;
    const { colour: oreColour = 0xffffff } = ORE[veinKind] ?? {};
    const oreMaterial = smooth(oreColour, {
      flatShading: true,
      roughness: 0.35,
      metalness: veinKind === 'ouro' ? 0.5 : 0.15,
      emissive: GLOW_COLOURS[veinKind] ?? 0,
    });
    const lumpCount = veinKind === 'pedra' ? 3 : 5;
    for (let i = 0; i < lumpCount; i++) {
      const angle = (i / lumpCount) * Math.PI * 2 + 0.5;
      const height = 0.45 + 0.22 * (i % 3);
      // Heights cycle through 0.45, 0.67 and 0.89. The highest lump of each three moves in from
      // 0.66 to 0.41, because the rock narrows towards its top.
      const distance = 0.66 - 0.25 * (i % 3 === 2 ? 1 : 0);
      const lump = add(group, rockGeometry(veinKind === 'pedra' ? 0.1 : 0.2), oreMaterial);
      lump.position.set(Math.sin(angle) * distance, height, Math.cos(angle) * distance);
      lump.rotation.set(i, 2 * i, 0);
    }
    const addSpikes = (colour: number, glowColour: number, count: number, height: number) => {
      const material = smooth(colour, {
        flatShading: true,
        roughness: 0.25,
        emissive: glowColour,
      });
      for (let i = 0; i < count; i++) {
        const angle = (i / count) * Math.PI * 2;
        const spike = add(
          group,
          gCone(0.11, height, 5),
          material,
          Math.sin(angle) * 0.2,
          1,
          Math.cos(angle) * 0.2,
        );
        // Tilts each spike away from the middle: at angle 0 it stands at z = 0.2 and leans towards
        // +z, a quarter turn on it leans towards +x.
        spike.rotation.set(0.45 * Math.cos(angle), 0, -0.45 * Math.sin(angle));
      }
    };
    if (veinKind === 'diamante') addSpikes(0xd8fbff, 0x3fa9c8, 4, 0.62);
    if (veinKind === 'cobre') addSpikes(0xc8743a, 0, 2, 0.36);
    return { group };
  }).group;
});

/** Scale of the models by kind; 1 for all others. */
const MODEL_SCALE: Record<string, number> = { ouro: 1.05, diamante: 1.1 };

setOreVisual.answer((vein) => {
  const { model, kind, stage, hp, maxHp, shake: shakeTime, areaIndex } = vein;
  if (!model) return;
  model.visible = stage === 'ore';
  // A whole vein has its full scale and one at 0 hp has 0.86 of it. Gold at half its hp gets 1.05
  // * 0.93, about 0.98.
  model.scale.setScalar((MODEL_SCALE[kind] ?? 1) * (0.86 + (0.14 * hp) / maxHp));
  // Sets x afresh from the vein's own place instead of adding to it, so trembling can't make the
  // model drift. At a shake time of 0 the sine is 0, which puts the model back at rest.
  model.position.x = vein.x - areaToWorld(areaIndex, 0, 0).x + 0.05 * Math.sin(70 * shakeTime);
});

/** Adds the models of a place's veins. */
export function addVeinModels(areaContents: AreaContents, areaIndex: number): void {
  ores.forEach((vein, i) => {
    if (vein.areaIndex !== areaIndex) return;
    vein.model = oreModel(vein.kind);
    const { x, z } = areaContents.group.position;
    vein.model.position.set(vein.x - x, 0, vein.z - z);
    vein.model.rotation.y = 1.7 * i;
    areaContents.group.add(vein.model);
    // Must come after `vein.model` is set. It applies the scale and hides a vein that is already
    // broken.
    setOreVisual(vein);
  });
}

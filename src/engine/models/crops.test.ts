/*
 * Compares crop models through text descriptions of their meshes, for every crop kind and growth
 * stage.
 */
import { Mesh, type Object3D } from 'three';
import { expect, test } from 'vitest';
import { cropKeys } from '../world/crop-kinds';
import { cropMesh } from './crops';

/** Lists every part with its shape, material and position, so that equal models give equal texts. */
function describeParts(model: Object3D): string {
  const descriptions: string[] = [];
  // World matrices are otherwise updated when a scene is drawn, which doesn't happen here.
  model.updateMatrixWorld(true);
  model.traverse((part) => {
    if (!(part instanceof Mesh)) return;
    const matrix = part.matrixWorld.elements.map((n) => n.toFixed(4));
    // Ids match only if repeated builds share their geometries and materials, so this also checks
    // the sharing.
    descriptions.push(`${part.geometry.uuid} ${part.material.uuid} ${part.castShadow} ${matrix}`);
  });
  return descriptions.join('\n');
}

test('a crop has the same model each time, and a different one at each growth stage', () => {
  for (const kind of cropKeys()) {
    const looks = [0, 1, 2, 3].map((stage) => describeParts(cropMesh(kind, stage)));
    expect([0, 1, 2, 3].map((stage) => describeParts(cropMesh(kind, stage)))).toEqual(looks);
    expect(new Set(looks).size).toBe(4);
    // Every crop's sprout must equal the carrot's.
    expect(looks[0]).toBe(describeParts(cropMesh('cenoura', 0)));
  }
});

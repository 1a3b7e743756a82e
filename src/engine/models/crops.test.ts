import { Mesh, type Object3D } from 'three';
import { expect, test } from 'vitest';
import { cropKeys } from '../world/crop-kinds';
import { cropMesh } from './crops';

/** Every part with its shape, material and place; equal texts are equal models. */
function parts(model: Object3D): string {
  const said: string[] = [];
  model.updateMatrixWorld(true);
  model.traverse((part) => {
    if (!(part instanceof Mesh)) return;
    const at = part.matrixWorld.elements.map((n) => n.toFixed(4));
    said.push(`${part.geometry.uuid} ${part.material.uuid} ${part.castShadow} ${at}`);
  });
  return said.join('\n');
}

test('a crop looks the same each time, and each stage has a look of its own', () => {
  for (const kind of cropKeys()) {
    const looks = [0, 1, 2, 3].map((stage) => parts(cropMesh(kind, stage)));
    expect([0, 1, 2, 3].map((stage) => parts(cropMesh(kind, stage)))).toEqual(looks);
    expect(new Set(looks).size).toBe(4);
    expect(looks[0]).toBe(parts(cropMesh('cenoura', 0)));
  }
});

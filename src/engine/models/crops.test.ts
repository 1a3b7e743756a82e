import { type Group, Mesh, type Object3D } from 'three';
import { expect, test } from 'vitest';
import { CROP_KEYS } from '../world/crop-kinds';
import { buildIcon, cropMesh, PROD_MODELS } from './crops';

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
  for (const kind of CROP_KEYS) {
    const looks = [0, 1, 2, 3].map((stage) => parts(cropMesh(kind, stage)));
    expect([0, 1, 2, 3].map((stage) => parts(cropMesh(kind, stage)))).toEqual(looks);
    expect(new Set(looks).size).toBe(4);
    expect(looks[0]).toBe(parts(cropMesh('cenoura', 0)));
  }
});

test('a product has its own model, or else the egg or the milk bottle', () => {
  const honey = cropMesh('cafe', 0) as Group;
  PROD_MODELS.mel = () => honey;
  expect(buildIcon('mel')).toBe(honey);
  delete PROD_MODELS.mel;
  expect(parts(buildIcon('mel'))).toBe(parts(buildIcon('leite')));
  expect(parts(buildIcon('constructor'))).toBe(parts(buildIcon('leite')));
  expect(parts(buildIcon('ovo'))).not.toBe(parts(buildIcon('leite')));
});

/*
 * Checks the models of farmers and workers: joints, tools, colours, hats, and the lists that keep
 * track of them. Looks are checked through the colours stored in the vertices, sizes through
 * bounding boxes. `BON.rigs` and `CHAPEUS` outlive a single test, so the tests look at their
 * newest entries, or call `leaveFarm` first to drop the models that are in no scene.
 */
import { Box3, Color, type Group, type Mesh, type Object3D, Scene, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { leaveFarm } from '../core/timers';
import { buildFarmer } from './farmer';
import { CHAPEUS } from './hats';
import { HAIR_TYPES, type Look } from './look';
import { darker } from './palette';
import { BON, bonRegistra } from './rig-list';
import { buildWorker, SHIRTS } from './worker';

const roundedPosition = (part: Object3D) => part.position.toArray().map((n) => +n.toFixed(3));

function meshes(model: Object3D): Mesh[] {
  const found: Mesh[] = [];
  model.traverse((part) => {
    if ('isMesh' in part) found.push(part as Mesh);
  });
  return found;
}

/** Returns every colour in the vertices of a model. */
function colours(model: Object3D): number[] {
  const found = new Set<number>();
  const colour = new Color();
  for (const { geometry } of meshes(model)) {
    const colourAttribute = geometry.getAttribute('color');
    // `getHex` rounds each channel to 8 bits, so the stored floats can be compared with hex
    // literals such as 0xc8463c.
    for (let i = 0; i < colourAttribute.count; i++)
      found.add(colour.fromBufferAttribute(colourAttribute, i).getHex());
  }
  return [...found];
}

test('a person has its joints where the poses expect them', () => {
  const rig = buildFarmer();
  expect(rig.body.parent).toBe(rig.root);
  expect(rig.legs.map(roundedPosition)).toEqual([
    [0.15, 0.74, 0],
    [-0.15, 0.74, 0],
  ]);
  // The hand's position is relative to the right shoulder, its parent, so the grip is 0.52 m below
  // that joint.
  expect([rig.armR, rig.armL, rig.head, rig.hand].map(roundedPosition)).toEqual([
    [-0.36, 1.4, 0],
    [0.36, 1.4, 0],
    [0, 1.6, 0],
    [0, -0.52, 0.02],
  ]);
  expect(rig.hand.parent).toBe(rig.armR);
  expect(Object.keys(rig.tools).sort()).toEqual(
    ['enxada', 'espada', 'machado', 'martelo', 'picareta', 'regador', 'semente', 'vara'].sort(),
  );
  for (const tool of Object.values(rig.tools)) {
    expect([tool.parent, tool.visible]).toEqual([rig.hand, false]);
  }
  const farmerWithoutTools = buildFarmer({}, { tools: false });
  expect([farmerWithoutTools.tools, farmerWithoutTools.hand.children.length]).toEqual([{}, 0]);
});

test('axe and hoe hang from the hand with their heads toward -z', () => {
  const { tools, root } = buildFarmer();
  // `setFromObject` doesn't update the matrices of the tool's ancestors. Without this step, the
  // box would not be measured in the same space as the grip.
  root.updateMatrixWorld(true);
  for (const name of ['machado', 'enxada']) {
    const tool = tools[name] as Group;
    const box = new Box3().setFromObject(tool);
    const grip = tool.getWorldPosition(new Vector3());
    // The tool must reach over 15 cm further from the grip toward -z than toward +z.
    expect(grip.z - box.min.z, name).toBeGreaterThan(box.max.z - grip.z + 0.15);
    expect(grip.y - box.min.y, name).toBeGreaterThan(1);
  }
});

test('a partial look changes only what it names', () => {
  const defaultColours = colours(buildFarmer({}, { tools: false }).root);
  const greenShirtColours = colours(buildFarmer({ shirt: 0x5c9a3a }, { tools: false }).root);
  // These are the colours that disappear when only the shirt changes: the default shirt colour and
  // its darker shade, and nothing else.
  const missingColours = defaultColours.filter((colour) => !greenShirtColours.includes(colour));
  expect(new Set(missingColours)).toEqual(new Set([0xc8463c, darker(0xc8463c, 0.82)]));
  const hasSmile = (look: Partial<Look>) => colours(buildFarmer(look).head).includes(0x7a3a2a);
  expect([hasSmile({}), hasSmile({ hat: 'nada', beard: 'cheia' })]).toEqual([true, false]);
});

test('a hat hides only the hair that would stick out of it', () => {
  const heightWithoutHat = (look: Partial<Look>) => {
    const { head } = buildFarmer(look, { tools: false });
    // The hat built last belongs to this farmer, as the next line confirms. It is taken off before
    // measuring, so that the height is that of the head and the hair left on it.
    const hat = CHAPEUS.at(-1) as Group;
    expect(hat.parent).toBe(head);
    hat.removeFromParent();
    return new Box3().setFromObject(head, true).max.y;
  };
  // A hairstyle counts as changed if wearing the cap lowers the hair by more than 2 cm. The filter
  // keeps the order of `HAIR_TYPES`, so the expected list has to follow it.
  const changed = HAIR_TYPES.map(([id]) => id).filter(
    (hairS) =>
      heightWithoutHat({ hairS, hat: 'nada' }) - heightWithoutHat({ hairS, hat: 'bone' }) > 0.02,
  );
  expect(changed).toEqual(['espetado', 'coque', 'cacheado']);
});

test('people are listed once, in the order in which they were built', () => {
  // People built by earlier tests can still be listed, so only those added after this count are
  // compared.
  const countBefore = BON.rigs.length;
  const worker = buildWorker(SHIRTS[0]);
  const newRigs = [worker, buildFarmer(), buildFarmer({ body: 'f' })];
  expect(BON.rigs.slice(countBefore)).toEqual(newRigs);
  expect(bonRegistra(newRigs[0])).toBe(newRigs[0]);
  expect(bonRegistra(undefined)).toBeUndefined();
  expect(BON.rigs).toHaveLength(countBefore + 3);

  // leaving the farm removes people who are in no scene from both lists
  new Scene().add(worker.root);
  leaveFarm();
  expect(BON.rigs).toEqual([worker]);
  expect(CHAPEUS).toEqual([worker.hat]);
});

test('a worker has the look that belongs to the shirt colour, or a given look', () => {
  const worker = buildWorker(SHIRTS[1]);
  expect(worker.root.scale.x).toBe(0.9);
  expect(worker.hand.children).toHaveLength(0);
  const carriedModels = [
    worker.wateringCan,
    ...Object.values(worker.tools),
    ...Object.values(worker.carriedLoad.items),
  ];
  expect(carriedModels).toHaveLength(9);
  expect(carriedModels.some((model) => model.visible)).toBe(false);
  expect(colours(worker.root)).toEqual(expect.arrayContaining([0xd28a2a, 0x6b5a44, 0xa0662e]));
  // an unknown shirt colour comes with the first worker's look
  expect(colours(buildWorker(0x010203).root)).toEqual(expect.arrayContaining([0x010203, 0xd9a26e]));
  // A given look wins over the shirt argument: 0xabcdef appears in the model and 0x010203 doesn't.
  const ownLookColours = colours(buildWorker(0x010203, { shirt: 0xabcdef }).root);
  expect([ownLookColours.includes(0x010203), ownLookColours.includes(0xabcdef)]).toEqual([
    false,
    true,
  ]);
});

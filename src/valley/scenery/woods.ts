import { Color, InstancedMesh, Object3D } from 'three';
import { game } from '../../engine/core/game';
import { gIco } from '../../engine/core/shapes';
import { drawingMaterials } from '../../engine/models/vertex-material';
import { crownShape, stumpShape, tierShape, trunkShape } from '../../engine/world/wild-shapes';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from '../../places/scenery/pieces';
import { ilhaPalm } from '../../places/scenery/plants';
import type { Site } from '../../places/scenery/site';
import { redrawTree, type ValleyPalm, type ValleyTree } from '../trees';

/** A ball of leaves in a tree's crown: radius, height, position and colour. */
type LeafBall = readonly [r: number, y: number, x: number, z: number, colour: number];

function leafyTree(bark: number, tall: number, balls: readonly LeafBall[]): ScenePiece[] {
  const P: ScenePiece[] = [];
  ilhaPut(P, trunkShape(), bark, ilhaMat(0, 0, 0, 0.95, tall, 0.95));
  balls.forEach(([r, y, x, z, colour], i) => {
    ilhaPut(P, crownShape(), colour, ilhaMat(x, y, z, r, 0.88 * r, r, 0, 1.7 * i));
  });
  return P;
}

const broadleafTree = () =>
  leafyTree(0x7a5334, 2, [
    [1.45, 2.75, 0, 0, 0x6aa83c],
    [1.05, 3.3, -0.75, 0.35, 0x78b846],
    [1.1, 3.75, 0.45, -0.2, 0x84c44e],
  ]);

function pineTree(): ScenePiece[] {
  const P: ScenePiece[] = [];
  ilhaPut(P, trunkShape(), 0x6b4a2f, ilhaMat(0, 0, 0, 0.8, 1.3, 0.8));
  for (const [r, y, h, colour] of [
    [1.4, 0.85, 1.9, 0x2f7446],
    [1.1, 1.95, 1.7, 0x388050],
    [0.76, 2.95, 1.6, 0x43905a],
  ] as const) {
    ilhaPut(P, tierShape(), colour, ilhaMat(0, y, 0, r, h, r, 0, 1.3 * y));
  }
  return P;
}

/** Model of an ipê tree in flower. */
function blossomingTree(): ScenePiece[] {
  const P = leafyTree(0x6a4634, 1.8, [
    [1.35, 2.5, 0, 0, 0xf08ab4],
    [0.95, 3, -0.8, 0.3, 0xf7a8c8],
    [1, 3.3, 0.5, -0.15, 0xfbc0d8],
  ]);
  for (let k = 0; k < 7; k++) {
    const angle = 0.9 * k;
    const up = 2.3 + 0.2 * (k % 4);
    const colour = k % 2 ? 0xffffff : 0xff6fa6;
    ilhaPut(P, gIco(0.16, 0), colour, ilhaMat(1.22 * Math.cos(angle), up, 1.22 * Math.sin(angle)));
  }
  // fallen blossoms around the tree
  for (let k = 0; k < 14; k++) {
    const angle = 2.4 * k;
    const far = 0.5 + 0.11 * k;
    const place = ilhaMat(far * Math.cos(angle), 0.01, far * Math.sin(angle), 0.09, 0.02, 0.09);
    ilhaPut(P, gIco(1, 0), k % 3 ? 0xf7a8c8 : 0xffffff, place);
  }
  return P;
}

const stumpModel = (): ScenePiece[] => {
  const P: ScenePiece[] = [];
  ilhaPut(P, stumpShape(), 0xa07850, ilhaMat(0, 0, 0, 0.95, 0.42, 0.95));
  return P;
};

/** Creates an instanced mesh, which draws `count` copies of a model in one draw call. */
function createInstances(pieces: ScenePiece[], count: number): InstancedMesh {
  const { geometry, material } = ilhaMesh(pieces);
  const many = new InstancedMesh(
    geometry,
    drawingMaterials(material).instanced,
    Math.max(1, count),
  );
  many.castShadow = many.receiveShadow = true;
  many.frustumCulled = false;
  return many;
}

const transform = new Object3D();
const tint = new Color();
/** Seconds for which a tree sways after a blow. */
const SWAY_TIME = 0.25;

/** Adds the trees, each with a stump that is hidden until the tree is felled, and the palms of the beaches. */
export function addWoods(site: Site, trees: readonly ValleyTree[], palms: readonly ValleyPalm[]) {
  const kinds = [broadleafTree(), pineTree(), blossomingTree()].map((model, t) =>
    createInstances(model, trees.filter((tree) => tree.t === t).length),
  );
  const stumps = createInstances(stumpModel(), trees.length);
  site.add(...kinds, stumps);

  const put = (mesh: InstancedMesh, slot: number, size: number, high = size) => {
    transform.scale.set(size, high, size);
    transform.updateMatrix();
    mesh.setMatrixAt(slot, transform.matrix);
    mesh.instanceMatrix.needsUpdate = true;
  };
  const draw = (index: number) => {
    const tree = trees[index];
    const mesh = tree && kinds[tree.t];
    if (!mesh) return;
    const stands = tree.st === 'arvore';
    const k = stands ? (0.05 * tree.sh) / SWAY_TIME : 0;
    const { time } = game;
    transform.position.set(tree.x, 0, tree.z);
    transform.rotation.set(k * Math.sin(40 * time), tree.ry, k * Math.cos(37 * time));
    put(mesh, tree.i, stands ? tree.s : 0, stands ? tree.sy : 0);
    put(stumps, index, stands ? 0 : tree.s);
    tree.ob.r = stands ? 0.5 : 0.4;
  };
  trees.forEach((tree, index) => {
    kinds[tree.t]?.setColorAt(tree.i, tint.setScalar(tree.tint));
    draw(index);
  });
  redrawTree.answer(draw);

  for (const { x, z, h, dir } of palms) ilhaPalm(site.P, site.L, x, z, h, 0.12, dir, site.r);
}

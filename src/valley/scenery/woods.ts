/*
 * Draws the valley's trees with instanced meshes, so that many trees cost few draw calls. Three
 * builders return models as lists of pieces; addWoods splits each into trunk and treetop and makes
 * an instanced pair per kind, plus one mesh for the stumps. From then on drawTree turns a tree's
 * state into matrices: it runs once per tree at the start and is then registered with redrawTree,
 * so that a tree can be redrawn by its index after it changes. Palms take no part in this and go
 * into the site's shared pieces.
 */
import { Color, InstancedMesh, type Material, Object3D } from 'three';
import { game } from '../../engine/core/game';
import { stdMat } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { gIco } from '../../engine/core/shapes';
import { blMaterial, drawingMaterialsOf } from '../../engine/models/vertex-material';
import {
  foliageGeometry,
  pineTierGeometry,
  stumpGeometry,
  trunkGeometry,
} from '../../engine/world/wild-shapes';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from '../../places/scenery/pieces';
import { ilhaPalm } from '../../places/scenery/plants';
import type { Site } from '../../places/scenery/site';
import { redrawTree, type ValleyPalm, type ValleyTree } from '../trees';

/** A ball of leaves in a tree's crown: radius, height, position and colour. */
type LeafBall = readonly [radius: number, y: number, x: number, z: number, colour: number];

/**
 * The trunk has to be the first piece in the list, since addWoods takes the first piece as the
 * trunk and the rest as the treetop.
 */
function buildLeafyTree(
  barkColour: number,
  trunkHeight: number,
  leafBalls: readonly LeafBall[],
): ScenePiece[] {
  const pieces: ScenePiece[] = [];
  ilhaPut(pieces, trunkGeometry(), barkColour, ilhaMat(0, 0, 0, 0.95, trunkHeight, 0.95));
  // Balls are flattened to 0.88 of their width, and each is turned by another 1.7 radians so that
  // the shared leaf shape doesn't repeat visibly.
  leafBalls.forEach(([radius, y, x, z, colour], i) => {
    ilhaPut(
      pieces,
      foliageGeometry(),
      colour,
      ilhaMat(x, y, z, radius, 0.88 * radius, radius, 0, 1.7 * i),
    );
  });
  return pieces;
}

const buildBroadleafTree = () =>
  buildLeafyTree(0x7a5334, 2, [
    [1.45, 2.75, 0, 0, 0x6aa83c],
    [1.05, 3.3, -0.75, 0.35, 0x78b846],
    [1.1, 3.75, 0.45, -0.2, 0x84c44e],
  ]);

/**
 * Tiers get narrower and lighter in colour towards the top. The turn comes from the height itself,
 * for example 1.3 × 0.85 = 1.1 radians for the lowest, so their edges don't line up.
 */
function buildPineTree(): ScenePiece[] {
  const pieces: ScenePiece[] = [];
  ilhaPut(pieces, trunkGeometry(), 0x6b4a2f, ilhaMat(0, 0, 0, 0.8, 1.3, 0.8));
  for (const [radius, y, height, colour] of [
    [1.4, 0.85, 1.9, 0x2f7446],
    [1.1, 1.95, 1.7, 0x388050],
    [0.76, 2.95, 1.6, 0x43905a],
  ] as const) {
    ilhaPut(
      pieces,
      pineTierGeometry(),
      colour,
      ilhaMat(0, y, 0, radius, height, radius, 0, 1.3 * y),
    );
  }
  return pieces;
}

/** Builds an ipê tree in flower. */
function buildBlossomingTree(): ScenePiece[] {
  const pieces = buildLeafyTree(0x6a4634, 1.8, [
    [1.35, 2.5, 0, 0, 0xf08ab4],
    [0.95, 3, -0.8, 0.3, 0xf7a8c8],
    [1, 3.3, 0.5, -0.15, 0xfbc0d8],
  ]);
  // Everything pushed from here on counts as treetop, fallen blossoms included, so it sways with
  // the tree and vanishes when the tree is felled.
  for (let i = 0; i < 7; i++) {
    const angle = 0.9 * i;
    const blossomY = 2.3 + 0.2 * (i % 4);
    const colour = i % 2 ? 0xffffff : 0xff6fa6;
    ilhaPut(
      pieces,
      gIco(0.16, 0),
      colour,
      ilhaMat(1.22 * Math.cos(angle), blossomY, 1.22 * Math.sin(angle)),
    );
  }
  // fallen blossoms around the tree
  for (let i = 0; i < 14; i++) {
    // The fallen blossoms lie on a spiral that runs from 0.5 to 1.93 m from the trunk.
    const angle = 2.4 * i;
    const distance = 0.5 + 0.11 * i;
    const petalTransform = ilhaMat(
      distance * Math.cos(angle),
      0.01,
      distance * Math.sin(angle),
      0.09,
      0.02,
      0.09,
    );
    ilhaPut(pieces, gIco(1, 0), i % 3 ? 0xf7a8c8 : 0xffffff, petalTransform);
  }
  return pieces;
}

const buildStump = (): ScenePiece[] => {
  const pieces: ScenePiece[] = [];
  ilhaPut(pieces, stumpGeometry(), 0xa07850, ilhaMat(0, 0, 0, 0.95, 0.42, 0.95));
  return pieces;
};

/**
 * Made on first use and then shared by the treetops of all three kinds.
 */
const treetopMaterial = once(
  () => blMaterial(stdMat(0xffffff, { userData: { isTreetop: true } })) as Material,
);

/** Creates an instanced mesh, which draws `count` copies of a model in one draw call. */
function createInstances(pieces: ScenePiece[], count: number, isTreetop = false): InstancedMesh {
  const { geometry, material } = ilhaMesh(pieces);
  const instances = new InstancedMesh(
    geometry,
    drawingMaterialsOf(isTreetop ? treetopMaterial() : material).instancedMaterial,
    Math.max(1, count),
  );
  instances.castShadow = instances.receiveShadow = true;
  // three.js culls an instanced mesh as a whole, not tree by tree. These instances stand far apart
  // and change their scale, so the check is turned off.
  instances.frustumCulled = false;
  return instances;
}

/**
 * Shared by all calls to save allocations. Position and rotation stay as last set, which
 * setInstance relies on: drawTree fills them in first.
 */
const instanceTransform = new Object3D();
const instanceTint = new Color();
/** Seconds for which a tree sways after a blow. */
const SWAY_TIME = 0.25;

/** Adds the trees, each with a stump that is hidden until the tree is felled, and the palms of the beaches. */
export function addWoods(site: Site, trees: readonly ValleyTree[], palms: readonly ValleyPalm[]) {
  // The order of this list is the meaning of treeKind: 0 broadleaf, 1 pine, 2 blossoming.
  const instancesByKind = [buildBroadleafTree(), buildPineTree(), buildBlossomingTree()].map(
    ([trunk, ...leaves], treeKind) => {
      // The meshes have exactly this many slots, so indexInKind has to run from 0 to count - 1
      // without repeats within a kind.
      const count = trees.filter((tree) => tree.treeKind === treeKind).length;
      const treetops = createInstances(leaves, count, true);
      const trunks = createInstances(trunk ? [trunk] : [], count);
      // With one shared matrix buffer, moving a treetop moves its trunk too, and drawTree needs to
      // write only once.
      trunks.instanceMatrix = treetops.instanceMatrix; // they stand at the same positions
      return treetops.add(trunks);
    },
  );
  const stumps = createInstances(buildStump(), trees.length);
  site.addObjects(...instancesByKind, stumps);

  const setInstance = (
    mesh: InstancedMesh,
    instanceIndex: number,
    widthScale: number,
    height = widthScale,
  ) => {
    instanceTransform.scale.set(widthScale, height, widthScale);
    instanceTransform.updateMatrix();
    mesh.setMatrixAt(instanceIndex, instanceTransform.matrix);
    // Without this flag the graphics card would keep the old matrices.
    mesh.instanceMatrix.needsUpdate = true;
  };
  // An index without a tree, or a kind without a mesh, is ignored.
  const drawTree = (index: number) => {
    const tree = trees[index];
    const mesh = tree && instancesByKind[tree.treeKind];
    if (!mesh) return;
    const isStanding = tree.state === 'arvore';
    // The sway fades with the time left: 0.05 radians at 0.25 s, 0.025 at 0.125 s, and none at 0.
    const swayAngle = isStanding ? (0.05 * tree.swayTime) / SWAY_TIME : 0;
    const { time } = game;
    instanceTransform.position.set(tree.x, 0, tree.z);
    // The two frequencies differ, so the tree shakes irregularly instead of circling.
    instanceTransform.rotation.set(
      swayAngle * Math.sin(40 * time),
      tree.yaw,
      swayAngle * Math.cos(37 * time),
    );
    // Scale 0 hides an instance but keeps its slot, so the other trees' indices stay valid.
    setInstance(
      mesh,
      tree.indexInKind,
      isStanding ? tree.widthScale : 0,
      isStanding ? tree.heightScale : 0,
    );
    // Stumps are numbered by the tree's place in the whole list, not within its kind. Position and
    // rotation are still those set above, so the stump stands exactly where the tree stood.
    setInstance(stumps, index, isStanding ? 0 : tree.widthScale);
    // The collider shrinks to the stump and grows back if the tree stands again, so it changes
    // along with the picture.
    tree.collider.radius = isStanding ? 0.5 : 0.4;
  };
  // Brightness is applied once, here, and only to the treetop; drawTree doesn't update it later.
  trees.forEach((tree, index) => {
    instancesByKind[tree.treeKind]?.setColorAt(
      tree.indexInKind,
      instanceTint.setScalar(tree.brightness),
    );
    drawTree(index);
  });
  redrawTree.answer(drawTree);

  for (const { x, z, height, leanDirection } of palms)
    ilhaPalm(site.pieces, site.doubleSidedPieces, x, z, height, 0.12, leanDirection, site.random);
}

import {
  AdditiveBlending,
  BatchedMesh,
  type BufferGeometry,
  DynamicDrawUsage,
  InstancedMesh,
  type Material,
  type Mesh,
  type Object3D,
  Vector4,
} from 'three';
import { liesOnGround } from '../core/meshes';
import { canChangeColour, type MergedMaterials } from '../models/vertex-material';
import { shadowMaterials } from './shadows';

// Draws the meshes of a group with few draw calls.
//
// A group contains meshes with the same material and the same shadow setting. Those that also share a geometry form a
// geometry set, which is drawn in one of three modes:
// - `many`: as instances of one InstancedMesh, in one draw call. For geometries that are in view many times.
// - `few`: in the BatchedMesh of the group, which draws meshes of different geometries in one draw call.
// - `alone`: by the renderer, one draw call for each mesh, where neither is worth it.

/** Minimum number of meshes in view for a geometry to get an InstancedMesh of its own. */
const MIN_INSTANCES = 24;
/** The same minimum where a BatchedMesh can't be used, or wouldn't reduce the number of draw calls. */
const MIN_INSTANCES_UNBATCHED = 2;
/** Geometries with more vertices aren't batched: the BatchedMesh would double its buffers to hold a copy of them. */
const MAX_BATCHED_VERTICES = 12_000;
/**
 * Minimum number of meshes for a BatchedMesh with a special material: a glow, for example, or one whose colour has
 * changed. With the materials that most models share, one mesh is enough.
 */
const MIN_BATCHED_MESHES = 8;

/** True if the page's address contains `?vigia=nao`. Then no BatchedMesh is used, only instanced and single meshes. */
const IS_BATCHING_OFF = /[?&#]vigia=nao/.test(location.href);

/** What the browser supports. */
export const browserSupport = {
  /** draws a BatchedMesh in one draw call; without it, each of its meshes takes one */
  multiDraw: true,
};

/** A merged mesh of a model, what it looked like when it was last sorted into a group, and what draws it. */
export interface GroupedMesh {
  mesh: Mesh;
  geometry: BufferGeometry;
  material: Material;
  castsShadow: boolean;
  receivesShadow: boolean;
  /** no other mesh uses the material, and its colour may change */
  hasOwnMaterial: boolean;
  /** bounding sphere in the world: its centre, and its radius as w */
  boundingSphere: Vector4;
  /** distance in metres from the model's position to the mesh's farthest point */
  reach: number;
  /** `boundingSphere` and `reach` are up to date */
  isMeasured: boolean;
  /** the set that it belongs to; null while the mesh is out of view */
  geometrySet: GeometrySet | null;
  /** index in the set's InstancedMesh, or instance id in the group's BatchedMesh; -1 until it is drawn there */
  instanceIndex: number;
}

export const makeGroupedMesh = (mesh: Mesh): GroupedMesh => ({
  mesh,
  geometry: mesh.geometry,
  material: mesh.material as Material,
  castsShadow: mesh.castShadow,
  receivesShadow: mesh.receiveShadow,
  hasOwnMaterial: canChangeColour(mesh.material as Material),
  boundingSphere: new Vector4(),
  reach: 0,
  isMeasured: false,
  geometrySet: null,
  instanceIndex: -1,
});

/** All meshes of a group that share one geometry. */
interface GeometrySet {
  group: DrawGroup;
  geometry: BufferGeometry;
  meshes: Set<GroupedMesh>;
  /** meshes were added or removed since `updateDrawGroup` last ran */
  isStale: boolean;
  /** had no meshes when `tidyDrawGroup` last ran */
  wasEmpty: boolean;
  instancedMesh: InstancedMesh | null;
  /** how it is drawn: `many` as an InstancedMesh, `few` in the group's BatchedMesh, `alone` mesh by mesh */
  drawMode: 'many' | 'few' | 'alone';
  /** drawing it has caused an error, so its meshes are now drawn one by one */
  hasFailed: boolean;
  /** its geometry id in the group's BatchedMesh; -1 if it isn't there */
  geometryId: number;
}

/** True if a mesh is in view and has a draw call of its own. */
export const isDrawnAlone = ({ geometrySet }: GroupedMesh): boolean =>
  geometrySet?.drawMode === 'alone';

/** All visible merged meshes of a scene that have the same material and the same shadow setting. */
export interface DrawGroup {
  /** parent of the meshes that draw the group */
  parent: Object3D;
  materials: MergedMaterials;
  castsShadow: boolean;
  receivesShadow: boolean;
  /** one of its geometry sets is stale */
  isStale: boolean;
  geometrySets: Map<BufferGeometry, GeometrySet>;
  batchedMesh: BatchedMesh | null;
  /** free instance ids of the BatchedMesh; kept here because three.js sorts its own list at every `addInstance` */
  freeInstanceIds: number[];
}

export const makeDrawGroup = (
  parent: Object3D,
  materials: MergedMaterials,
  castsShadow: boolean,
  receivesShadow: boolean,
): DrawGroup => ({
  parent,
  materials,
  castsShadow,
  receivesShadow,
  isStale: false,
  geometrySets: new Map(),
  batchedMesh: null,
  freeInstanceIds: [],
});

function geometrySetOf(group: DrawGroup, geometry: BufferGeometry): GeometrySet {
  let geometrySet = group.geometrySets.get(geometry);
  if (!geometrySet) {
    geometrySet = {
      group,
      geometry,
      meshes: new Set(),
      isStale: false,
      wasEmpty: false,
      instancedMesh: null,
      drawMode: 'alone',
      hasFailed: false,
      geometryId: -1,
    };
    group.geometrySets.set(geometry, geometrySet);
  }
  return geometrySet;
}

/** Moves a mesh to another group, or only out of its group. Takes effect when `updateDrawGroup` runs. */
export function setDrawGroup(groupedMesh: GroupedMesh, group?: DrawGroup): void {
  const previousSet = groupedMesh.geometrySet;
  if (previousSet) {
    releaseInstance(groupedMesh, previousSet);
    previousSet.meshes.delete(groupedMesh);
    previousSet.isStale = previousSet.group.isStale = true;
  }
  groupedMesh.geometrySet = null;
  if (!group) return;
  const geometrySet = geometrySetOf(group, groupedMesh.geometry);
  geometrySet.meshes.add(groupedMesh);
  geometrySet.wasEmpty = false;
  geometrySet.isStale = group.isStale = true;
  groupedMesh.geometrySet = geometrySet;
}

/** Frees the instance that draws a mesh. */
function releaseInstance(groupedMesh: GroupedMesh, { drawMode, group }: GeometrySet): void {
  if (drawMode === 'few' && groupedMesh.instanceIndex >= 0) {
    group.batchedMesh?.setVisibleAt(groupedMesh.instanceIndex, false);
    group.freeInstanceIds.push(groupedMesh.instanceIndex);
  }
  groupedMesh.instanceIndex = -1;
}

/** Updates the InstancedMeshes and the BatchedMesh of a group after meshes were added or removed. */
export function updateDrawGroup(group: DrawGroup): void {
  group.isStale = false;
  const { batchedMesh, materials, geometrySets } = group;
  let batchableMeshCount = 0;
  for (const geometrySet of geometrySets.values())
    if (chooseDrawMode(geometrySet) === 'few') batchableMeshCount += geometrySet.meshes.size;
  // A shared material is batched even for one mesh: drawn alone, the mesh would use its own material, which lacks
  // the moonlight of the shared one.
  const isShared = materials.meshMaterial !== materials.batchedMaterial;
  const shouldBatch = batchableMeshCount >= (isShared || batchedMesh ? 1 : MIN_BATCHED_MESHES);
  if (batchedMesh) batchedMesh.visible = shouldBatch;
  const modeForFew = shouldBatch ? 'few' : canInstance(group) ? 'many' : 'alone';
  for (const geometrySet of geometrySets.values()) {
    const drawMode = chooseDrawMode(geometrySet);
    updateGeometrySet(geometrySet, drawMode === 'few' ? modeForFew : drawMode);
  }
}

/**
 * True if a group can be drawn as instances when it has too few meshes for a BatchedMesh. Its material must add light
 * (additive blending), because then the drawing order doesn't matter. It must have a single geometry: with several, the
 * renderer would switch between shader programs all the time.
 */
function canInstance({ materials, geometrySets }: DrawGroup): boolean {
  const [onlySet, ...otherSets] = geometrySets.values();
  return (
    materials.meshMaterial.blending === AdditiveBlending &&
    !otherSets.length &&
    (onlySet?.meshes.size ?? 0) >= MIN_INSTANCES_UNBATCHED
  );
}

/**
 * Chooses how to draw a geometry set: `many` as instances, `few` in a batch, `alone` mesh by mesh. `updateDrawGroup`
 * decides whether a batch is worth it for the whole group.
 */
function chooseDrawMode({ meshes, geometry, hasFailed }: GeometrySet): GeometrySet['drawMode'] {
  if (hasFailed) return 'alone';
  if (
    meshes.size >=
    (IS_BATCHING_OFF || !browserSupport.multiDraw ? MIN_INSTANCES_UNBATCHED : MIN_INSTANCES)
  )
    return 'many';
  return IS_BATCHING_OFF || vertexCount(geometry) > MAX_BATCHED_VERTICES ? 'alone' : 'few';
}

const vertexCount = ({ attributes }: BufferGeometry) => attributes.position?.count ?? 0;

/** Draws a geometry set in the given mode. If that fails, its meshes are drawn one by one. */
function updateGeometrySet(geometrySet: GeometrySet, drawMode: GeometrySet['drawMode']): void {
  const { meshes, instancedMesh } = geometrySet;
  if (drawMode === geometrySet.drawMode && !geometrySet.isStale) return;
  if (drawMode !== geometrySet.drawMode)
    for (const groupedMesh of meshes) releaseInstance(groupedMesh, geometrySet);
  geometrySet.drawMode = drawMode;
  geometrySet.isStale = false;
  if (instancedMesh) instancedMesh.visible = drawMode === 'many';
  try {
    if (drawMode === 'many') drawInstanced(geometrySet);
    else if (drawMode === 'few') drawBatched(geometrySet);
  } catch (error) {
    console.error('Falhou: grupos', error);
    geometrySet.hasFailed = true;
    updateGeometrySet(geometrySet, 'alone');
  }
}

/** Copies a mesh's world matrix to the instance that draws it. */
export function updateInstanceMatrix({
  mesh: { matrixWorld },
  geometrySet,
  instanceIndex,
}: GroupedMesh): void {
  if (geometrySet?.drawMode === 'few')
    geometrySet.group.batchedMesh?.setMatrixAt(instanceIndex, matrixWorld);
  else if (geometrySet?.drawMode === 'many' && geometrySet.instancedMesh) {
    matrixWorld.toArray(geometrySet.instancedMesh.instanceMatrix.array, instanceIndex * 16);
    uploadMatrices(geometrySet.instancedMesh);
  }
}

/** Marks the matrices of all instances for upload to the graphics card. */
function uploadMatrices({ instanceMatrix, count }: InstancedMesh): void {
  instanceMatrix.needsUpdate = true;
  if (instanceMatrix.updateRanges[0]?.count === count * 16) return;
  instanceMatrix.clearUpdateRanges();
  instanceMatrix.addUpdateRange(0, count * 16);
}

/** Adds an InstancedMesh or BatchedMesh to the scene, without frustum culling: a group holds only what is in view. */
function addToScene(
  mesh: Mesh,
  { parent, materials, castsShadow, receivesShadow }: DrawGroup,
  shadowMaterial: Material,
): void {
  mesh.name = 'bl-grupo';
  mesh.castShadow = castsShadow;
  mesh.receiveShadow = receivesShadow;
  // soil and paths are drawn after all that stands on them, so that they mark only the pixels where they are seen
  if (liesOnGround(mesh) && !materials.meshMaterial.transparent) mesh.renderOrder = 0.5;
  mesh.frustumCulled = false;
  mesh.matrixAutoUpdate = false;
  mesh.customDepthMaterial = shadowMaterial;
  mesh.raycast = () => {};
  parent.add(mesh);
}

/** Draws a geometry set as an InstancedMesh, which is replaced by a larger one when it is full. */
function drawInstanced(geometrySet: GeometrySet): void {
  const { meshes, group, geometry } = geometrySet;
  let { instancedMesh } = geometrySet;
  if (!instancedMesh || instancedMesh.instanceMatrix.count < meshes.size) {
    instancedMesh?.removeFromParent();
    instancedMesh?.dispose();
    const capacity = 2 ** Math.ceil(Math.log2(meshes.size));
    instancedMesh = new InstancedMesh(geometry, group.materials.instancedMaterial, capacity);
    instancedMesh.instanceMatrix.setUsage(DynamicDrawUsage);
    addToScene(instancedMesh, group, shadowMaterials().instanced);
    geometrySet.instancedMesh = instancedMesh;
  }
  instancedMesh.count = 0;
  for (const groupedMesh of meshes) {
    groupedMesh.instanceIndex = instancedMesh.count++;
    groupedMesh.mesh.matrixWorld.toArray(
      instancedMesh.instanceMatrix.array,
      groupedMesh.instanceIndex * 16,
    );
  }
  uploadMatrices(instancedMesh);
}

/** Draws a geometry set in the BatchedMesh of its group. */
function drawBatched(geometrySet: GeometrySet): void {
  const { meshes, group, geometry } = geometrySet;
  if (!group.batchedMesh) {
    group.batchedMesh = new BatchedMesh(64, 4096, 8192, group.materials.batchedMaterial);
    group.batchedMesh.perObjectFrustumCulled = false;
    group.batchedMesh.sortObjects = false;
    addToScene(group.batchedMesh, group, shadowMaterials().batched);
  }
  const { batchedMesh } = group;
  for (const groupedMesh of meshes) {
    if (groupedMesh.instanceIndex >= 0) continue;
    if (geometrySet.geometryId < 0) geometrySet.geometryId = addGeometry(batchedMesh, geometry);
    groupedMesh.instanceIndex =
      group.freeInstanceIds.pop() ?? addInstance(batchedMesh, geometrySet.geometryId);
    batchedMesh.setGeometryIdAt(groupedMesh.instanceIndex, geometrySet.geometryId);
    batchedMesh.setVisibleAt(groupedMesh.instanceIndex, true);
    batchedMesh.setMatrixAt(groupedMesh.instanceIndex, groupedMesh.mesh.matrixWorld);
  }
}

/** Adds an instance to a BatchedMesh, which grows when it is full; returns its id. */
function addInstance(batchedMesh: BatchedMesh, geometryId: number): number {
  const capacity = batchedMesh.maxInstanceCount;
  if (batchedMesh.instanceCount === capacity) batchedMesh.setInstanceCount(2 * capacity);
  return batchedMesh.addInstance(geometryId);
}

/** Copies a geometry into a BatchedMesh, which grows when it is full; returns its id. */
function addGeometry(batchedMesh: BatchedMesh, geometry: BufferGeometry): number {
  const addedVertexCount = vertexCount(geometry);
  const addedIndexCount = geometry.index?.count ?? 0;
  const hasRoom = () =>
    addedVertexCount <= batchedMesh.unusedVertexCount &&
    addedIndexCount <= batchedMesh.unusedIndexCount;
  if (!hasRoom()) batchedMesh.optimize();
  if (!hasRoom()) {
    const { attributes, index } = batchedMesh.geometry;
    const capacity = attributes.position?.count ?? 4096;
    const indexCapacity = index?.count ?? 8192;
    batchedMesh.setGeometrySize(
      2 * capacity + addedVertexCount,
      2 * indexCapacity + addedIndexCount,
    );
  }
  return batchedMesh.addGeometry(geometry);
}

/**
 * Disposes of geometries that no mesh has used since the last call, such as changed clothes or rebuilt houses. Returns
 * false if the group is empty.
 */
export function tidyDrawGroup({ geometrySets, batchedMesh, freeInstanceIds }: DrawGroup): boolean {
  // `deleteGeometry` also deletes every instance that last used the geometry, even a hidden one: free those ids first
  for (const instanceIndex of freeInstanceIds.splice(0)) batchedMesh?.deleteInstance(instanceIndex);
  for (const [geometry, geometrySet] of geometrySets) {
    const wasAlreadyEmpty = geometrySet.wasEmpty;
    geometrySet.wasEmpty = !geometrySet.meshes.size;
    if (!geometrySet.wasEmpty || !wasAlreadyEmpty) continue;
    geometrySets.delete(geometry);
    geometrySet.instancedMesh?.removeFromParent();
    geometrySet.instancedMesh?.dispose();
    if (geometrySet.geometryId >= 0) batchedMesh?.deleteGeometry(geometrySet.geometryId);
  }
  if (geometrySets.size) return true;
  batchedMesh?.removeFromParent();
  batchedMesh?.dispose();
  return false;
}

/** Adds the number of a group's meshes to `counts`, by the mode in which they are drawn. */
export function countMeshesByMode(
  { geometrySets }: DrawGroup,
  counts: Record<GeometrySet['drawMode'], number>,
): void {
  for (const { meshes, drawMode } of geometrySets.values()) counts[drawMode] += meshes.size;
}

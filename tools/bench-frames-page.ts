// Runs in the page that `bench-frames.mjs` opens: shows the scenes and counts their frames.
import {
  type BufferGeometry,
  Group,
  type Material,
  Mesh,
  type Object3D,
  type Vector3,
} from 'three';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import { game } from '../src/engine/core/game';
import { camera, frame, scene, stage } from '../src/engine/core/stage';
import { isQuietMoment } from '../src/engine/icons/factory';
import { ICONS, requestIcon } from '../src/engine/icons/icons';
import { drawingMaterialsOf } from '../src/engine/models/vertex-material';
import {
  boundingSphereOf,
  isSphereInView,
  makeVisibleArea,
  updateVisibleArea,
} from '../src/engine/world/culling';
import { BUILDS } from '../src/farm/catalogue';
import { movePlayerTo } from '../src/farm/doors';
import { spawnSlime } from '../src/farm/haunts/haunt';
import { ITEMS } from '../src/farm/items';
import { clearHaunts } from '../src/farm/night';
import { closePanels } from '../src/farm/page';
import { placeAt } from '../src/farm/place';
import { inside, player } from '../src/farm/player';
import { AREAS } from '../src/places/inner/areas';
import { gfx } from '../src/render/graphics/options';

/**
 * Replaces the scene by the same models as a few static meshes, and stops the game, to measure how long drawing alone
 * takes. Returns a function that restores the game.
 */
function showBareScene(): () => void {
  const meshGroups = new Map<
    string,
    { firstMesh: Mesh; material: Material; geometries: BufferGeometry[] }
  >();
  const mergedMeshes: [mesh: Mesh, parent: Object3D | null][] = [];
  const mergedGroups: Object3D[] = [];
  const visibleArea = makeVisibleArea(0);
  updateVisibleArea(visibleArea, camera);
  scene.traverseVisible((node) => {
    if (!(node instanceof Mesh)) return;
    if (node.name === 'bl') mergedMeshes.push([node, node.parent]);
    if (node.name === 'bl-grupo') mergedGroups.push(node);
  });
  for (const [mesh] of mergedMeshes) {
    const { castShadow, receiveShadow, geometry, matrixWorld } = mesh;
    if (!isSphereInView(visibleArea, boundingSphereOf(geometry, matrixWorld), castShadow)) continue;
    const material = drawingMaterialsOf(mesh.material as Material).meshMaterial;
    const key = [material.uuid, castShadow, receiveShadow].join();
    const meshGroup = meshGroups.get(key) ?? { firstMesh: mesh, material, geometries: [] };
    meshGroup.geometries.push(geometry.clone().applyMatrix4(matrixWorld));
    meshGroups.set(key, meshGroup);
  }
  const staticModels = new Group();
  for (const { firstMesh, material, geometries } of meshGroups.values()) {
    const mesh = new Mesh(mergeGeometries(geometries), material);
    mesh.castShadow = firstMesh.castShadow;
    mesh.receiveShadow = firstMesh.receiveShadow;
    staticModels.add(mesh);
  }
  for (const [mesh] of mergedMeshes) mesh.removeFromParent();
  for (const group of mergedGroups) group.visible = false;
  scene.add(staticModels);
  const { onBeforeRender, onAfterRender } = scene;
  scene.matrixWorldAutoUpdate = true;
  scene.onBeforeRender = scene.onAfterRender = () => {};
  const restoreFrame = frame.replace(() => {
    requestAnimationFrame(frame);
    stage.renderer?.render(scene, camera);
    recordFrameTime();
  });
  return () => {
    restoreFrame();
    staticModels.removeFromParent();
    for (const node of staticModels.children) (node as Mesh).geometry.dispose();
    for (const [mesh, parent] of mergedMeshes) parent?.add(mesh);
    for (const group of mergedGroups) group.visible = true;
    Object.assign(scene, { matrixWorldAutoUpdate: false, onBeforeRender, onAfterRender });
  };
}

/** Times of day of the scenes, in seconds of the game's day. */
const NOON_TIME = 230;
const NIGHT_TIME = 620;
/** Number of haunts, the creatures that attack at night, in the night scene. */
const HAUNT_COUNT = 20;

let removeBareScene = () => {};
/** The player's position in all measured scenes, restored each time because the night creatures push the player. */
let startPosition: Vector3 | undefined;

/** Shows the farm by day or by night, or the bare scene, each time in the same state. */
function showScene(sceneName: string) {
  removeBareScene();
  removeBareScene = () => {};
  window.dispatchEvent(new KeyboardEvent('keydown')); // without input, the game pauses at night
  game.timeOfDay = sceneName === 'night' ? NIGHT_TIME : NOON_TIME;
  clearHaunts();
  if (!inside.place) {
    startPosition ??= player.pos.clone();
    player.pos.copy(startPosition);
  }
  if (sceneName === 'night')
    for (let i = 0; i < HAUNT_COUNT; i++) spawnSlime(undefined, player.pos);
  if (sceneName === 'bare') removeBareScene = showBareScene();
}

/** Returns the names of all places: the inside of the house, then the areas beyond the farm. */
const placeNames = () => ['Casa', ...AREAS.map((area) => area?.name ?? '')];

/** Moves the player to the place with that index in `placeNames`, by day. */
async function goToPlace(placeIndex: number) {
  // the first argument is the type of place: 1 for the inside of the house, 2 for areas beyond the farm
  const place = placeIndex ? placeAt(2, placeIndex - 1) : placeAt(1, 0);
  if (!place) return;
  showScene('day');
  await place.ensureLoaded?.();
  movePlayerTo(place);
}

/** Number of frames so far; when the first and the last frame were drawn, and the longest time between two, in ms. */
const frameTimes = { frameCount: 0, firstFrameAt: 0, lastFrameAt: 0, longestFrame: 0 };

frame.wrap((inner) => (now) => {
  inner(now);
  recordFrameTime();
});

function recordFrameTime() {
  player.hp = player.maxHp; // otherwise the player would faint and be carried home
  if (game.state === 'panel') closePanels(); // the daily gift would pause the game
  const now = performance.now();
  frameTimes.frameCount++;
  frameTimes.firstFrameAt ||= now;
  frameTimes.longestFrame = Math.max(frameTimes.longestFrame, now - frameTimes.lastFrameAt);
  frameTimes.lastFrameAt = now;
}

/** Returns the renderer's figures for the last frame. */
function readRenderFigures() {
  const { render, memory } = stage.renderer?.info ?? {};
  return {
    'draw calls': render?.calls ?? 0,
    triangles: render?.triangles ?? 0,
    geometries: memory?.geometries ?? 0,
  };
}

// switches off the automatic reduction of the graphics, so that scenes can be compared
gfx.autoOff = true;

/** Creates all icons now, because rendering them later would slow down some of the measured frames. */
async function makeIcons() {
  const restoreQuietMoment = isQuietMoment.replace(() => true); // otherwise icons are only rendered while the player rests
  const iconKeys = Object.keys({ ...ITEMS, ...BUILDS });
  const countIcons = () => Object.keys(ICONS).length;
  for (
    let iconCount = -1;
    iconKeys.filter((key) => requestIcon(key)).length || iconCount < countIcons();
  ) {
    iconCount = countIcons();
    await new Promise((resolve) => setTimeout(resolve, 3000));
  }
  restoreQuietMoment();
}

/**
 * Makes all draw calls draw zero vertices. Without a graphics card, drawing runs on the CPU and would distort the
 * measurement.
 */
async function skipDrawing() {
  while (!stage.renderer) await new Promise(requestAnimationFrame);
  const context = stage.renderer.getContext() as WebGL2RenderingContext;
  const { drawElements, drawArrays, drawElementsInstanced, drawArraysInstanced } = context;
  Object.assign(context, {
    drawElements: (mode: number, _vertexCount: number, type: number, firstOffset: number) =>
      drawElements.call(context, mode, 0, type, firstOffset),
    drawArrays: (mode: number, firstVertex: number) =>
      drawArrays.call(context, mode, firstVertex, 0),
    drawElementsInstanced: (
      mode: number,
      _vertexCount: number,
      type: number,
      firstOffset: number,
      instanceCount: number,
    ) => drawElementsInstanced.call(context, mode, 0, type, firstOffset, instanceCount),
    drawArraysInstanced: (
      mode: number,
      firstVertex: number,
      _vertexCount: number,
      instanceCount: number,
    ) => drawArraysInstanced.call(context, mode, firstVertex, 0, instanceCount),
  });
  const multiDraw = context.getExtension('WEBGL_multi_draw');
  if (!multiDraw) return;
  const { multiDrawElementsWEBGL: originalMultiDraw } = multiDraw;
  const noVertices = new Int32Array(1 << 14);
  multiDraw.multiDrawElementsWEBGL = (
    mode,
    _counts,
    countsOffset,
    type,
    offsets,
    offsetsOffset,
    drawCount,
  ) =>
    originalMultiDraw.call(
      multiDraw,
      mode,
      noVertices,
      countsOffset,
      type,
      offsets,
      offsetsOffset,
      drawCount,
    );
}

/** Undoes `skipDrawing`, by deleting the functions that hide the browser's own. */
function restoreDrawing() {
  const context = stage.renderer?.getContext();
  for (const extendedObject of [context, context?.getExtension('WEBGL_multi_draw')]) {
    for (const name of Object.keys(extendedObject ?? {}))
      Reflect.deleteProperty(extendedObject ?? {}, name);
  }
}

const isPlaying = () => game.state !== 'menu';

Object.assign(window, {
  bench: {
    isPlaying,
    makeIcons,
    skipDrawing,
    restoreDrawing,
    showScene,
    placeNames,
    goToPlace,
    frameTimes,
    readRenderFigures,
  },
});

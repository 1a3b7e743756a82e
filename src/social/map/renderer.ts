import {
  type DirectionalLight,
  type Fog,
  Frustum,
  LinearSRGBColorSpace,
  Matrix4,
  PCFShadowMap,
  type Scene,
  WebGLRenderer,
} from 'three';
import { setFields } from '../../engine/core/set';
import { stage } from '../../engine/core/stage';
import { MUNDO, mwDicaSome } from '../world/state';
import { FAR_VIEW_FACTOR, fitCamera, mapCamera, pointCameraAt } from './camera';
import { cancelDrag } from './dragging';
import { type InstancedObjects, setGeometriesForView, showVisibleInstances } from './instances';
import { drawMap, resetMotion, stopMotion } from './motion';
import {
  closeNamePlates,
  openNamePlates,
  positionNamePlates,
  resetNamePlates,
} from './name-plates';
import { fitShadow, moveSun, shouldRedrawShadows } from './shadow';

/** A map that is ready to be drawn. */
export interface BuiltMap {
  scene: Scene;
  fog: Fog;
  sun: DirectionalLight;
  instancedObjects: InstancedObjects;
  dispose(): void;
}

const mapRendering = { renderer: null as WebGLRenderer | null, map: null as BuiltMap | null };

/** Creates the map's renderer; false if the device can't provide another WebGL context. */
export function createRenderer(): boolean {
  if (mapRendering.renderer?.getContext().isContextLost()) disposeRenderer();
  if (mapRendering.renderer) return true;
  if (!MUNDO.mapLayer) return false;
  try {
    const renderer = new WebGLRenderer({ antialias: true, powerPreference: 'high-performance' });
    renderer.debug.checkShaderErrors = import.meta.env.DEV;
    renderer.outputColorSpace = LinearSRGBColorSpace;
    renderer.shadowMap.enabled = true;
    renderer.shadowMap.autoUpdate = false;
    renderer.shadowMap.type = PCFShadowMap;
    renderer.domElement.className = 'mw-land';
    renderer.domElement.addEventListener('webglcontextrestored', () => fitMapToScreen());
    MUNDO.mapLayer.append(renderer.domElement);
    mapRendering.renderer = renderer;
    openNamePlates();
    return true;
  } catch {
    return false;
  }
}

export function showMap(map: BuiltMap): void {
  mapRendering.map = map;
  fitMapToScreen();
}

export function disposeMap(): void {
  cancelDrag();
  resetMotion();
  mapRendering.map?.dispose();
  mapRendering.map = null;
  mapRendering.renderer?.renderLists.dispose();
}

/** Frees the renderer and its WebGL context, because a device has only a few. */
export function disposeRenderer(): void {
  disposeMap();
  closeNamePlates();
  const { renderer } = mapRendering;
  renderer?.dispose();
  renderer?.forceContextLoss();
  renderer?.domElement.remove();
  mapRendering.renderer = null;
}

/** Fits renderer, camera, shadows and name plates to the size of the map on the screen. */
export function fitMapToScreen(): void {
  const { renderer, map } = mapRendering;
  const { clientWidth: width = 0, clientHeight: height = 0 } = MUNDO.mapLayer ?? {};
  if (!renderer || !map || !width || !height) return;
  // the same resolution as the game
  renderer.setPixelRatio(stage.renderer?.getPixelRatio() ?? 1);
  renderer.setSize(width, height, false);
  fitCamera(width, height);
  const distanceFactor = mapCamera.isFar ? FAR_VIEW_FACTOR : 1;
  setFields(map.fog, { near: 120 * distanceFactor, far: 230 * distanceFactor });
  setGeometriesForView(map.instancedObjects, mapCamera.isFar);
  fitShadow(map.sun);
  resetNamePlates();
}

/** Switches between the near and the far view. */
export function toggleFarView(): void {
  if (!mapRendering.map) return;
  mapCamera.isFar = !mapCamera.isFar;
  stopMotion();
  mwDicaSome();
  fitMapToScreen();
}

const frustum = new Frustum();
const viewProjection = new Matrix4();

drawMap.answer(() => {
  const { renderer, map } = mapRendering;
  if (!renderer || !map) return;
  const { camera } = mapCamera;
  pointCameraAt(mapCamera.target);
  const shadowBox = shouldRedrawShadows() ? moveSun(map.sun) : null;
  if (shadowBox) renderer.shadowMap.needsUpdate = true;
  frustum.setFromProjectionMatrix(
    viewProjection.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse),
  );
  showVisibleInstances(map.instancedObjects, frustum, shadowBox);
  renderer.render(map.scene, camera);
  positionNamePlates();
});

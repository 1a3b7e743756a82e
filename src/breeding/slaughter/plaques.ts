import {
  BufferGeometry,
  type CanvasTexture,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshBasicMaterial,
  SRGBColorSpace,
} from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { patchShader } from '../../engine/core/shaders';
import { gCyl } from '../../engine/core/shapes';
import { isInView, scene, toScreen } from '../../engine/core/stage';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { paintTexture } from '../../engine/core/textures';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { footprint } from '../../farm/catalogue';
import { isNight } from '../../farm/clock';
import { inside } from '../../farm/player';
import { addFixedSign } from '../../shell/free-spot';
import { abLares, abNome } from './screen';

// Each animal house has a sign with its name, the same one as on the slaughterhouse's screen. All signs share one
// texture and one mesh, because a farm has dozens of them.

/** Width of a sign in the texture, in pixels. */
const SIGN_WIDTH = 320;
/** Height of a sign in the texture, in pixels. */
const SIGN_HEIGHT = 96;
/** Space between two signs in the texture, in pixels. */
const SIGN_GAP = 16;
/** Number of signs in a row of the texture. */
const SIGNS_PER_ROW = 4;

const positionInTexture = (n: number) => ({
  left: SIGN_GAP / 2 + (n % SIGNS_PER_ROW) * (SIGN_WIDTH + SIGN_GAP),
  top: SIGN_GAP / 2 + Math.floor(n / SIGNS_PER_ROW) * (SIGN_HEIGHT + SIGN_GAP),
});

const font = (px: number) => `400 ${px}px "Lilita One", Fredoka, "Trebuchet MS", sans-serif`;

/** Draws a wooden sign with a name. */
function drawSign(context: CanvasRenderingContext2D, name: string) {
  context.clearRect(0, 0, SIGN_WIDTH, SIGN_HEIGHT);
  for (const [edge, round, color] of [
    [5, 20, '#4a2a12'],
    [11, 15, '#e9c98f'],
  ] as const) {
    context.fillStyle = color;
    context.beginPath();
    context.roundRect(edge, edge, SIGN_WIDTH - 2 * edge, SIGN_HEIGHT - 2 * edge, round);
    context.fill();
  }
  context.fillStyle = 'rgb(106 75 47 / 0.35)';
  for (const y of [34, 60]) context.fillRect(20, y, 280, 2);
  context.fillStyle = '#3d220e';
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  for (let size = 44; size >= 22; size -= 2) {
    context.font = font(size);
    if (context.measureText(name).width <= 276) break;
  }
  context.fillText(name, 160, 50);
}

function makeSignTexture(list: readonly Sign[]): CanvasTexture {
  const draw = (context: CanvasRenderingContext2D) =>
    list.forEach(({ name }, n) => {
      const { left, top } = positionInTexture(n);
      context.setTransform(1, 0, 0, 1, left, top);
      drawSign(context, name);
    });
  const rows = Math.ceil(list.length / SIGNS_PER_ROW);
  const map: CanvasTexture = paintTexture(
    SIGNS_PER_ROW * (SIGN_WIDTH + SIGN_GAP),
    rows * (SIGN_HEIGHT + SIGN_GAP),
    (context) => {
      draw(context);
      // the texture doesn't wait for the page's fonts: it is drawn again once they are loaded
      const redraw = () => {
        draw(context);
        map.needsUpdate = true;
      };
      document.fonts.load(font(44), list[0]?.name).then(redraw, redraw);
    },
  );
  map.colorSpace = SRGBColorSpace;
  return map;
}

/** Half the width and height of a sign, in metres. */
const HALF_SIZE = { w: 0.95, h: 0.285 };
/** Height of a sign's centre above the ground, in metres. */
const SIGN_ELEVATION = 1.5;

const CORNERS = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
] as const;

/** Creates the geometry of all signs. `corner` is a vertex's offset from its sign's centre, on the camera's plane. */
function makeSignGeometry(list: readonly Sign[], { width, height }: HTMLCanvasElement) {
  const middle: number[] = [];
  const corner: number[] = [];
  const uv: number[] = [];
  const faces: number[] = [];
  list.forEach(({ x, z }, n) => {
    const { left, top } = positionInTexture(n);
    for (const [right, up] of CORNERS) {
      middle.push(x, SIGN_ELEVATION, z);
      corner.push((2 * right - 1) * HALF_SIZE.w, (2 * up - 1) * HALF_SIZE.h);
      uv.push((left + right * SIGN_WIDTH) / width, 1 - (top + (1 - up) * SIGN_HEIGHT) / height);
    }
    for (const i of [0, 1, 2, 0, 2, 3]) faces.push(4 * n + i);
  });
  const shape = new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(middle, 3))
    .setAttribute('corner', new Float32BufferAttribute(corner, 2))
    .setAttribute('uv', new Float32BufferAttribute(uv, 2))
    .setIndex(faces);
  shape.computeBoundingSphere();
  if (shape.boundingSphere) shape.boundingSphere.radius += HALF_SIZE.w;
  return shape;
}

const signMesh = once(() => {
  const material = new MeshBasicMaterial({ transparent: true, depthWrite: false });
  material.onBeforeCompile = (shader) => {
    const vertices = patchShader(
      shader.vertexShader,
      '#include <project_vertex>',
      `vec4 mvPosition = modelViewMatrix * vec4(transformed, 1.0);
mvPosition.xy += corner;
gl_Position = projectionMatrix * mvPosition;`,
    );
    shader.vertexShader = `attribute vec2 corner;\n${vertices}`;
  };
  const mesh = new Mesh(new BufferGeometry(), material);
  scene.add(mesh);
  return mesh;
});

const buildPost = () =>
  blRig('placa', () => {
    const group = new Group();
    add(group, gCyl(0.045, 0.055, 1.25, 6), smooth(0x6b4a2f, { roughness: 0.95 }), 0, 0.62);
    return group;
  });

interface Sign extends Pos {
  name: string;
}

/** The signs on the farm: their names and positions, the same as a string to detect changes, and their posts. */
const shownSigns = { list: [] as readonly Sign[], key: '[]', posts: [] as Group[] };

function rebuildSigns(list: readonly Sign[]) {
  const mesh = signMesh();
  mesh.visible = list.length > 0;
  for (const post of shownSigns.posts) post.removeFromParent();
  shownSigns.posts = list.map(({ x, z }) => {
    const post = buildPost();
    post.position.set(x, 0, z);
    scene.add(post);
    return post;
  });
  if (!list.length) return;
  mesh.geometry.dispose();
  mesh.material.map?.dispose();
  const map = makeSignTexture(list);
  mesh.material.map = map;
  mesh.geometry = makeSignGeometry(list, map.image as HTMLCanvasElement);
}

/** Updates the signs of all animal houses. */
export function abPlacas(): void {
  const list: Sign[] = [];
  for (const building of abLares()) {
    const { x0, z1 } = footprint(building.type, building.x, building.z, building.rot);
    list.push({ name: abNome(building), x: x0 + 0.55, z: z1 + 0.12 });
  }
  list.sort((a, b) => a.z - b.z); // the nearest last, so that it is drawn over the others
  const key = JSON.stringify(list);
  if (key !== shownSigns.key) rebuildSigns(list);
  set(shownSigns, { list, key });
  // the material isn't lit by the scene
  if (list.length) signMesh().material.color.setScalar(isNight() ? 0.5 : 1);
}

/** Reserves the signs' places on the screen, so that no other text covers them. */
function reserveSignPlaces() {
  shownSigns.list.forEach(({ x, z }, n) => {
    const { x: left } = toScreen(x - HALF_SIZE.w, SIGN_ELEVATION, z);
    const at = toScreen(x, SIGN_ELEVATION, z);
    if (!isInView(at)) return;
    const halfWidth = at.x - left;
    const halfHeight = (halfWidth * HALF_SIZE.h) / HALF_SIZE.w;
    addFixedSign(`placa ${n}`, {
      left,
      right: at.x + halfWidth,
      top: at.y - halfHeight,
      bottom: at.y + halfHeight,
    });
  });
}

/** Seconds between two updates of the signs. */
const UPDATE_INTERVAL = 1.5;
const updateSigns = everySeconds(UPDATE_INTERVAL, abPlacas);
STEPS.placas = (dt) => {
  if (game.state === 'menu') return;
  updateSigns(dt);
  if (!inside.indoors) reserveSignPlaces();
};

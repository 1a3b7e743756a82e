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
import { setFields } from '../../engine/core/set';
import { patchShader } from '../../engine/core/shaders';
import { gCyl } from '../../engine/core/shapes';
import { isInView, scene, toScreen } from '../../engine/core/stage';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { paintTexture } from '../../engine/core/textures';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { footprint } from '../../farm/catalogue';
import { isNight } from '../../farm/clock';
import { inside } from '../../farm/player';
import { addFixedLabel } from '../../shell/label-placement';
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

const positionInTexture = (index: number) => ({
  left: SIGN_GAP / 2 + (index % SIGNS_PER_ROW) * (SIGN_WIDTH + SIGN_GAP),
  top: SIGN_GAP / 2 + Math.floor(index / SIGNS_PER_ROW) * (SIGN_HEIGHT + SIGN_GAP),
});

const signFont = (fontSize: number) =>
  `400 ${fontSize}px "Lilita One", Fredoka, "Trebuchet MS", sans-serif`;

/** Draws a wooden sign with a name. */
function drawSign(context: CanvasRenderingContext2D, name: string) {
  context.clearRect(0, 0, SIGN_WIDTH, SIGN_HEIGHT);
  for (const [inset, cornerRadius, color] of [
    [5, 20, '#4a2a12'],
    [11, 15, '#e9c98f'],
  ] as const) {
    context.fillStyle = color;
    context.beginPath();
    context.roundRect(inset, inset, SIGN_WIDTH - 2 * inset, SIGN_HEIGHT - 2 * inset, cornerRadius);
    context.fill();
  }
  context.fillStyle = 'rgb(106 75 47 / 0.35)';
  for (const y of [34, 60]) context.fillRect(20, y, 280, 2);
  context.fillStyle = '#3d220e';
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  for (let size = 44; size >= 22; size -= 2) {
    context.font = signFont(size);
    if (context.measureText(name).width <= 276) break;
  }
  context.fillText(name, 160, 50);
}

function makeSignTexture(signs: readonly Sign[]): CanvasTexture {
  const drawAllSigns = (context: CanvasRenderingContext2D) =>
    signs.forEach(({ name }, index) => {
      const { left, top } = positionInTexture(index);
      context.setTransform(1, 0, 0, 1, left, top);
      drawSign(context, name);
    });
  const rows = Math.ceil(signs.length / SIGNS_PER_ROW);
  const texture: CanvasTexture = paintTexture(
    SIGNS_PER_ROW * (SIGN_WIDTH + SIGN_GAP),
    rows * (SIGN_HEIGHT + SIGN_GAP),
    (context) => {
      drawAllSigns(context);
      // the texture doesn't wait for the page's fonts: it is drawn again once they are loaded
      const redraw = () => {
        drawAllSigns(context);
        texture.needsUpdate = true;
      };
      document.fonts.load(signFont(44), signs[0]?.name).then(redraw, redraw);
    },
  );
  texture.colorSpace = SRGBColorSpace;
  return texture;
}

/** Half the width and height of a sign, in metres. */
const SIGN_HALF_SIZE = { width: 0.95, height: 0.285 };
/** Height of a sign's centre above the ground, in metres. */
const SIGN_ELEVATION = 1.5;

/** Corners of a sign: 0 for left or bottom, 1 for right or top. */
const SIGN_CORNERS = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
] as const;

/** Creates the geometry of all signs. Its attribute `corner` holds the offset of each vertex from its sign's centre. */
function makeSignGeometry(signs: readonly Sign[], { width, height }: HTMLCanvasElement) {
  const centers: number[] = [];
  const cornerOffsets: number[] = [];
  const uv: number[] = [];
  const indices: number[] = [];
  signs.forEach(({ x, z }, index) => {
    const { left, top } = positionInTexture(index);
    for (const [right, up] of SIGN_CORNERS) {
      centers.push(x, SIGN_ELEVATION, z);
      cornerOffsets.push(
        (2 * right - 1) * SIGN_HALF_SIZE.width,
        (2 * up - 1) * SIGN_HALF_SIZE.height,
      );
      uv.push((left + right * SIGN_WIDTH) / width, 1 - (top + (1 - up) * SIGN_HEIGHT) / height);
    }
    for (const i of [0, 1, 2, 0, 2, 3]) indices.push(4 * index + i);
  });
  const geometry = new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(centers, 3))
    .setAttribute('corner', new Float32BufferAttribute(cornerOffsets, 2))
    .setAttribute('uv', new Float32BufferAttribute(uv, 2))
    .setIndex(indices);
  geometry.computeBoundingSphere();
  if (geometry.boundingSphere) geometry.boundingSphere.radius += SIGN_HALF_SIZE.width;
  return geometry;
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

/** The signs that are on the farm now. */
const shownSigns = {
  signs: [] as readonly Sign[],
  /** `signs` as JSON, to detect changes */
  signsJson: '[]',
  /** models of the posts */
  posts: [] as Group[],
};

function rebuildSigns(signs: readonly Sign[]) {
  const mesh = signMesh();
  mesh.visible = signs.length > 0;
  for (const post of shownSigns.posts) post.removeFromParent();
  shownSigns.posts = signs.map(({ x, z }) => {
    const post = buildPost();
    post.position.set(x, 0, z);
    scene.add(post);
    return post;
  });
  if (!signs.length) return;
  mesh.geometry.dispose();
  mesh.material.map?.dispose();
  const texture = makeSignTexture(signs);
  mesh.material.map = texture;
  mesh.geometry = makeSignGeometry(signs, texture.image as HTMLCanvasElement);
}

/** Updates the signs of all animal houses. */
export function abPlacas(): void {
  const signs: Sign[] = [];
  for (const building of abLares()) {
    const { x0, z1 } = footprint(building.type, building.x, building.z, building.quarterTurns);
    signs.push({ name: abNome(building), x: x0 + 0.55, z: z1 + 0.12 });
  }
  signs.sort((a, b) => a.z - b.z); // the nearest last, so that it is drawn over the others
  const signsJson = JSON.stringify(signs);
  if (signsJson !== shownSigns.signsJson) rebuildSigns(signs);
  setFields(shownSigns, { signs, signsJson });
  // darken the signs at night, because the scene's light doesn't affect their material
  if (signs.length) signMesh().material.color.setScalar(isNight() ? 0.5 : 1);
}

/** Reserves the signs' places on the screen, so that no other text covers them. */
function reserveSignPlaces() {
  shownSigns.signs.forEach(({ x, z }, index) => {
    const { x: left } = toScreen(x - SIGN_HALF_SIZE.width, SIGN_ELEVATION, z);
    const center = toScreen(x, SIGN_ELEVATION, z);
    if (!isInView(center)) return;
    const halfWidth = center.x - left;
    const halfHeight = (halfWidth * SIGN_HALF_SIZE.height) / SIGN_HALF_SIZE.width;
    addFixedLabel(`placa ${index}`, {
      left,
      right: center.x + halfWidth,
      top: center.y - halfHeight,
      bottom: center.y + halfHeight,
    });
  });
}

/** Seconds between two updates of the signs. */
const SIGN_UPDATE_INTERVAL = 1.5;
const updateSigns = everySeconds(SIGN_UPDATE_INTERVAL, abPlacas);
FRAME_STEPS.placas = (dt) => {
  if (game.state === 'menu') return;
  updateSigns(dt);
  if (!inside.isAwayFromFarm) reserveSignPlaces();
};

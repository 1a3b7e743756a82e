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
import { patched } from '../../engine/core/shaders';
import { gCyl } from '../../engine/core/shapes';
import { isInView, scene, toScreen } from '../../engine/core/stage';
import { every, STEPS } from '../../engine/core/steps';
import { painted } from '../../engine/core/textures';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { footprint } from '../../farm/catalogue';
import { isNight } from '../../farm/clock';
import { inside } from '../../farm/player';
import { standsFast } from '../../shell/free-spot';
import { abLares, abNome } from './screen';

// Each animal house has a sign with its name, the same one as on the slaughterhouse's screen. All signs share one
// texture and one mesh, because a farm has dozens of them.

/** Width of a sign in the texture, in pixels. */
const W = 320;
/** Height of a sign in the texture, in pixels. */
const H = 96;
/** Space between two signs in the texture, in pixels. */
const GAP = 16;
/** Number of signs in a row of the texture. */
const ROW = 4;

const placeIn = (n: number) => ({
  left: GAP / 2 + (n % ROW) * (W + GAP),
  top: GAP / 2 + Math.floor(n / ROW) * (H + GAP),
});

const font = (px: number) => `400 ${px}px "Lilita One", Fredoka, "Trebuchet MS", sans-serif`;

/** Draws a wooden sign with a name. */
function drawBoard(c: CanvasRenderingContext2D, name: string) {
  c.clearRect(0, 0, W, H);
  for (const [edge, round, color] of [
    [5, 20, '#4a2a12'],
    [11, 15, '#e9c98f'],
  ] as const) {
    c.fillStyle = color;
    c.beginPath();
    c.roundRect(edge, edge, W - 2 * edge, H - 2 * edge, round);
    c.fill();
  }
  c.fillStyle = 'rgb(106 75 47 / 0.35)';
  for (const y of [34, 60]) c.fillRect(20, y, 280, 2);
  c.fillStyle = '#3d220e';
  c.textAlign = 'center';
  c.textBaseline = 'middle';
  for (let size = 44; size >= 22; size -= 2) {
    c.font = font(size);
    if (c.measureText(name).width <= 276) break;
  }
  c.fillText(name, 160, 50);
}

function boardsPicture(list: readonly Plaque[]): CanvasTexture {
  const draw = (c: CanvasRenderingContext2D) =>
    list.forEach(({ name }, n) => {
      const { left, top } = placeIn(n);
      c.setTransform(1, 0, 0, 1, left, top);
      drawBoard(c, name);
    });
  const rows = Math.ceil(list.length / ROW);
  const map: CanvasTexture = painted(ROW * (W + GAP), rows * (H + GAP), (c) => {
    draw(c);
    // the texture doesn't wait for the page's fonts: it is drawn again once they are loaded
    const again = () => {
      draw(c);
      map.needsUpdate = true;
    };
    document.fonts.load(font(44), list[0]?.name).then(again, again);
  });
  map.colorSpace = SRGBColorSpace;
  return map;
}

/** Half the width and height of a sign, in metres. */
const HALF = { w: 0.95, h: 0.285 };
/** Height of a sign's centre above the ground, in metres. */
const HIGH = 1.5;

const CORNERS = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
] as const;

/** Creates the geometry of all signs. `corner` is a vertex's offset from its sign's centre, on the camera's plane. */
function boardsShape(list: readonly Plaque[], { width, height }: HTMLCanvasElement) {
  const middle: number[] = [];
  const corner: number[] = [];
  const uv: number[] = [];
  const faces: number[] = [];
  list.forEach(({ x, z }, n) => {
    const { left, top } = placeIn(n);
    for (const [right, up] of CORNERS) {
      middle.push(x, HIGH, z);
      corner.push((2 * right - 1) * HALF.w, (2 * up - 1) * HALF.h);
      uv.push((left + right * W) / width, 1 - (top + (1 - up) * H) / height);
    }
    for (const i of [0, 1, 2, 0, 2, 3]) faces.push(4 * n + i);
  });
  const shape = new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(middle, 3))
    .setAttribute('corner', new Float32BufferAttribute(corner, 2))
    .setAttribute('uv', new Float32BufferAttribute(uv, 2))
    .setIndex(faces);
  shape.computeBoundingSphere();
  if (shape.boundingSphere) shape.boundingSphere.radius += HALF.w;
  return shape;
}

const boards = once(() => {
  const look = new MeshBasicMaterial({ transparent: true, depthWrite: false });
  look.onBeforeCompile = (shader) => {
    const vertices = patched(
      shader.vertexShader,
      '#include <project_vertex>',
      `vec4 mvPosition = modelViewMatrix * vec4(transformed, 1.0);
mvPosition.xy += corner;
gl_Position = projectionMatrix * mvPosition;`,
    );
    shader.vertexShader = `attribute vec2 corner;\n${vertices}`;
  };
  const mesh = new Mesh(new BufferGeometry(), look);
  scene.add(mesh);
  return mesh;
});

const buildPost = () =>
  blRig('placa', () => {
    const group = new Group();
    add(group, gCyl(0.045, 0.055, 1.25, 6), smooth(0x6b4a2f, { roughness: 0.95 }), 0, 0.62);
    return group;
  });

interface Plaque extends Pos {
  name: string;
}

/** The signs on the farm: their names and positions, the same as a string to detect changes, and their posts. */
const standing = { list: [] as readonly Plaque[], key: '[]', posts: [] as Group[] };

function renew(list: readonly Plaque[]) {
  const mesh = boards();
  mesh.visible = list.length > 0;
  for (const post of standing.posts) post.removeFromParent();
  standing.posts = list.map(({ x, z }) => {
    const post = buildPost();
    post.position.set(x, 0, z);
    scene.add(post);
    return post;
  });
  if (!list.length) return;
  mesh.geometry.dispose();
  mesh.material.map?.dispose();
  const map = boardsPicture(list);
  mesh.material.map = map;
  mesh.geometry = boardsShape(list, map.image as HTMLCanvasElement);
}

/** Updates the signs of all animal houses. */
export function abPlacas(): void {
  const list: Plaque[] = [];
  for (const b of abLares()) {
    const { x0, z1 } = footprint(b.type, b.x, b.z, b.rot);
    list.push({ name: abNome(b), x: x0 + 0.55, z: z1 + 0.12 });
  }
  list.sort((a, b) => a.z - b.z); // the nearest last, so that it is drawn over the others
  const key = JSON.stringify(list);
  if (key !== standing.key) renew(list);
  set(standing, { list, key });
  // the material isn't lit by the scene
  if (list.length) boards().material.color.setScalar(isNight() ? 0.5 : 1);
}

/** Reserves the signs' places on the screen, so that no other text covers them. */
function keepReadable() {
  standing.list.forEach(({ x, z }, n) => {
    const { x: left } = toScreen(x - HALF.w, HIGH, z);
    const at = toScreen(x, HIGH, z);
    if (!isInView(at)) return;
    const half = at.x - left;
    const high = (half * HALF.h) / HALF.w;
    standsFast(`placa ${n}`, { left, right: at.x + half, top: at.y - high, bottom: at.y + high });
  });
}

/** Seconds between two updates of the signs. */
const EVERY = 1.5;
const look = every(EVERY, abPlacas);
STEPS.placas = (dt) => {
  if (game.state === 'menu') return;
  look(dt);
  if (!inside.indoors) keepReadable();
};

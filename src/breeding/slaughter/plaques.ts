import { type CanvasTexture, Group, Sprite, SpriteMaterial, SRGBColorSpace } from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { gCyl } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { every, STEPS } from '../../engine/core/steps';
import { painted } from '../../engine/core/textures';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import type { Building } from '../../farm/buildings';
import { footprint } from '../../farm/catalogue';
import { isNight } from '../../farm/clock';
import { abNomes } from './screen';

// Beside each house of animals stands a board with its name, the one by which the slaughterhouse
// calls it.

const W = 320;
const H = 96;

/** A wooden board with a name. */
function boardPicture(name: string): CanvasTexture {
  const draw = (c: CanvasRenderingContext2D) => {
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
  };
  const map: CanvasTexture = painted(W, H, (c) => {
    draw(c);
    // the words come with the page's fonts, which the first picture doesn't wait for
    const again = () => {
      draw(c);
      map.needsUpdate = true;
    };
    document.fonts.load(font(44), name).then(again, again);
  });
  map.colorSpace = SRGBColorSpace;
  return map;
}

const font = (px: number) => `400 ${px}px "Lilita One", Fredoka, "Trebuchet MS", sans-serif`;

const buildPost = () =>
  blRig('placa', () => {
    const group = new Group();
    add(group, gCyl(0.045, 0.055, 1.25, 6), smooth(0x6b4a2f, { roughness: 0.95 }), 0, 0.62);
    return group;
  });

interface Plaque {
  key: string;
  group: Group;
  look: SpriteMaterial;
}
const plaques = new Map<Building, Plaque>();

function remove(b: Building) {
  const plaque = plaques.get(b);
  if (!plaque) return;
  plaque.group.removeFromParent();
  plaque.look.map?.dispose();
  plaque.look.dispose();
  plaques.delete(b);
}

function place(b: Building, name: string) {
  const { x0, z1 } = footprint(b.type, b.x, b.z, b.rot);
  const x = x0 + 0.55;
  const z = z1 + 0.12;
  const key = [name, x.toFixed(2), z.toFixed(2)].join('|');
  if (plaques.get(b)?.key === key) return;
  remove(b);
  const look = new SpriteMaterial({
    map: boardPicture(name),
    transparent: true,
    depthWrite: false,
  });
  const board = new Sprite(look);
  board.scale.set(1.9, 0.57, 1);
  board.position.y = 1.5;
  const group = new Group().add(board, buildPost());
  group.position.set(x, 0, z);
  scene.add(group);
  plaques.set(b, { key, group, look });
}

/** One look at all houses: each has its plaque, with its name, where it stands. */
export function abPlacas(): void {
  const names = abNomes();
  for (const b of [...plaques.keys()]) if (!names.has(b)) remove(b);
  for (const [b, name] of names) place(b, name);
  // the picture takes no light from the farm
  for (const { look } of plaques.values()) look.color.setScalar(isNight() ? 0.5 : 1);
}

/** Seconds between two looks. */
const EVERY = 1.5;
const look = every(EVERY, abPlacas);
STEPS.placas = (dt) => {
  if (game.state !== 'menu') look(dt);
};

import { type Group, PlaneGeometry } from 'three';
import { add, addGroup } from '../../core/meshes';
import { once } from '../../core/once';
import { gBox, gCone, shared } from '../../core/shapes';
import { painted } from '../../core/textures';
import { roundedBox } from '../animal-parts';
import { smooth } from '../palette';
import { texMat } from '../signs';
import type { RoomMats } from './colours';

/** Size of the plaque's face, in metres and in pixels. */
const W = 1.5;
const H = 1.24;
const PW = 600;
const PH = 496;

/** Height in metres at which the arrow over the plaque rests. */
export const ARROW_Y = 0.2 + H + 0.5;

const FONT = '"Lilita One", Fredoka, "Trebuchet MS", sans-serif';

/** The plaque's canvas and material, shared by all rooms, because only one room is ever shown. */
const board = once(() => {
  const texture = painted(PW, PH, () => {});
  const pen = (texture.image as HTMLCanvasElement).getContext('2d');
  const face = texMat(texture, {
    emissive: 0xffffff,
    emissiveMap: texture,
    emissiveIntensity: 0.55,
    roughness: 0.9,
  });
  face.color.setScalar(0.38); // under the lamp it would be too bright to read
  return { texture, pen, face };
});

/** Adds the lit plaque that shows the house's level, leaning against the wall behind it, and the arrow over it. */
export function plaqueModel(g: Group, m: RoomMats) {
  const panel = addGroup(g, [0, H / 2 + 0.28, 0.3], [-0.2, 0, 0]);
  add(panel, roundedBox(W + 0.14, H + 0.14, 0.08, 0.03), m.woodD);
  add(
    panel,
    shared('plaque', () => new PlaneGeometry(W, H)),
    board().face,
    0,
    0,
    0.045,
    false,
  );
  for (const side of [1, -1]) {
    add(g, gBox(0.12, 0.3, 0.14), m.stem, (W / 2 - 0.12) * side, 0.15, 0.42);
  }
  const arrow = addGroup(g, [0, ARROW_Y, 0.3]);
  const green = smooth(0x5cc43a, { emissive: 0x2f7a22, emissiveIntensity: 0.6 });
  add(arrow, gCone(0.24, 0.28, 4), green, 0, 0.14, 0, false).rotation.y = Math.PI / 4;
  add(arrow, gBox(0.13, 0.22, 0.13), green, 0, -0.1, 0, false);
  return { arrow, face: board().face };
}

/** Draws the house's level on the plaque, and draws it again once the page's font is loaded. */
export function paintPlaque(level: number, most: number): void {
  const { pen, texture } = board();
  if (!pen) return;
  const draw = () => {
    paint(pen, level, most);
    texture.needsUpdate = true;
  };
  draw();
  document.fonts.load('40px "Lilita One"').then(draw, () => {});
}

type Pen = CanvasRenderingContext2D;

function box(c: Pen, [x, y, w, h]: readonly number[], r: number, fill?: string, line?: string) {
  c.beginPath();
  c.roundRect(x ?? 0, y ?? 0, w ?? 0, h ?? 0, r);
  if (fill) {
    c.fillStyle = fill;
    c.fill();
  }
  if (!line) return;
  c.strokeStyle = line;
  c.stroke();
}

/** Colours of the plaque's title: green while the house can be upgraded, golden at its highest level. */
const GREEN = { fill: '#4caf3a', top: '#7cd35a', line: '#2f7a22', ink: '#1f5a14' };
const GOLD = { fill: '#e0a82a', top: '#f5c94a', line: '#8a5a10', ink: '#6b3f0a' };

function paint(c: Pen, level: number, most: number) {
  c.clearRect(0, 0, PW, PH);
  box(c, [0, 0, PW, PH], 26, '#fbf0d6');
  c.lineWidth = 10;
  box(c, [12, 12, PW - 24, PH - 24], 20, undefined, '#c99a5b');

  const top = level >= most;
  const look = top ? GOLD : GREEN;
  box(c, [26, 30, 548, 132], 22, look.fill);
  c.save();
  c.clip();
  c.fillStyle = look.top;
  c.fillRect(26, 30, 548, 132 * 0.45);
  c.restore();
  c.lineWidth = 8;
  box(c, [26, 30, 548, 132], 22, undefined, look.line);
  title(c, top ? 'NÍVEL MÁXIMO' : 'SUBIR DE NÍVEL', look.ink);

  cottage(c);
  c.textAlign = 'left';
  const line = (text: string, size: number, color: string, y: number) => {
    c.font = `${size}px ${FONT}`;
    c.fillStyle = color;
    c.fillText(text, 290, y);
  };
  line('Casa', 44, '#7a5a3a', 238);
  line(`Nível ${level}`, 74, '#4a2a12', 304);
  line(`de ${most}`, 38, '#9a7a55', 364);
  for (let i = 0; i < most; i++) star(c, PW / 2 + (i - (most - 1) / 2) * 92, 432, i < level);
}

/** Draws the title as large as it fits. */
function title(c: Pen, text: string, ink: string) {
  c.textAlign = 'center';
  c.textBaseline = 'middle';
  let size = 88;
  const measure = () => {
    c.font = `${size}px ${FONT}`;
    return c.measureText(text).width;
  };
  while (measure() > 490 && size > 22) size -= 2;
  c.lineJoin = 'round';
  c.lineWidth = 12;
  c.strokeStyle = ink;
  c.strokeText(text, PW / 2, 100);
  c.fillStyle = '#fff';
  c.fillText(text, PW / 2, 100);
}

function cottage(c: Pen) {
  c.lineWidth = 6;
  box(c, [72, 290, 156, 100], 4, '#f1dcb0', '#4a2a12');
  c.beginPath();
  c.moveTo(50, 294);
  c.lineTo(150, 210);
  c.lineTo(250, 294);
  c.closePath();
  c.fillStyle = '#b8432f';
  c.fill();
  c.strokeStyle = '#4a2a12';
  c.stroke();
  box(c, [130, 334, 40, 56], 4, '#7a4a24');
  for (const x of [86, 184]) box(c, [x, 316, 30, 28], 3, '#8fc8e8');
}

function star(c: Pen, x: number, y: number, lit: boolean) {
  c.beginPath();
  for (let i = 0; i < 10; i++) {
    const a = (i * Math.PI) / 5 - Math.PI / 2;
    const r = i % 2 ? 34 * 0.45 : 34;
    c.lineTo(x + Math.cos(a) * r, y + Math.sin(a) * r);
  }
  c.closePath();
  c.fillStyle = lit ? '#ffd23a' : '#e2d3b0';
  c.fill();
  c.lineWidth = 5;
  c.strokeStyle = lit ? '#a86b14' : '#c4ae84';
  c.stroke();
}

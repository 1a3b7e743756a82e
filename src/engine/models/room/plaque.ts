/*
 * Builds the level plaque as meshes and paints its face on a 2D canvas that serves as their
 * texture. Both exported functions reach the same texture, context and material through
 * plaqueFace, so what paintPlaque draws appears on the panel that addPlaque places. The drawing
 * runs from card to title band, cottage, text and stars, and later shapes cover earlier ones. The
 * drawing functions also share the context's state, such as line width, alignment, baseline and
 * current path, so their order matters.
 */
import { type Group, PlaneGeometry } from 'three';
import { add, addGroup } from '../../core/meshes';
import { once } from '../../core/once';
import { gBox, gCone, sharedGeometry } from '../../core/shapes';
import { paintTexture } from '../../core/textures';
import { roundedBox } from '../animal-parts';
import { smooth } from '../palette';
import { texMat } from '../signs';
import type { RoomMaterials } from './room-mats';

/** Size of the plaque that shows the house's level: in metres, and in pixels of its texture. */
const PLAQUE_WIDTH = 1.5;
const PLAQUE_HEIGHT = 1.24;
/**
 * Both directions use 400 pixels per metre (600 / 1.5 and 496 / 1.24), so the drawing is not
 * stretched. Change these together with the sizes in metres, and then also the fixed pixel
 * positions in the drawing functions.
 */
const CANVAS_WIDTH = 600;
const CANVAS_HEIGHT = 496;

/** Height in metres at which the arrow over the plaque rests. */
export const ARROW_Y = 0.2 + PLAQUE_HEIGHT + 0.5;

const FONT = '"Lilita One", Fredoka, "Trebuchet MS", sans-serif';

/** The plaque's canvas and material, shared by all rooms, because only one room is ever shown. */
const plaqueFace = once(() => {
  // The painter is empty because the level is not known yet; paintPlaque draws later through the
  // context kept here.
  const texture = paintTexture(CANVAS_WIDTH, CANVAS_HEIGHT, () => {});
  const context = (texture.image as HTMLCanvasElement).getContext('2d');
  // The same texture is both map and emissive map, so the glow takes the colours of the drawing
  // instead of laying a white haze over it.
  const plaqueMaterial = texMat(texture, {
    emissive: 0xffffff,
    emissiveMap: texture,
    emissiveIntensity: 0.55,
    roughness: 0.9,
  });
  plaqueMaterial.color.setScalar(0.38); // under the lamp it would be too bright to read
  return { texture, context, plaqueMaterial };
});

/** Adds the lit plaque that shows the house's level, leaning against the wall behind it, and the arrow over it. */
export function addPlaque(group: Group, materials: RoomMaterials) {
  // The negative turn about x moves the top edge back towards the wall and the bottom edge out
  // into the room.
  const panel = addGroup(group, [0, PLAQUE_HEIGHT / 2 + 0.28, 0.3], [-0.2, 0, 0]);
  add(panel, roundedBox(PLAQUE_WIDTH + 0.14, PLAQUE_HEIGHT + 0.14, 0.08, 0.03), materials.darkWood);
  // The frame is 0.08 deep, so its front is at 0.04; the face lies 5 mm before it, or the two
  // surfaces would flicker.
  add(
    panel,
    sharedGeometry('plaque', () => new PlaneGeometry(PLAQUE_WIDTH, PLAQUE_HEIGHT)),
    plaqueFace().plaqueMaterial,
    0,
    0,
    0.045,
    false,
  );
  // Two feet, 0.3 high and centred at 0.15, so they stand on the floor and reach the lower edge of
  // the frame.
  for (const side of [1, -1]) {
    add(
      group,
      gBox(0.12, 0.3, 0.14),
      materials.brown,
      (PLAQUE_WIDTH / 2 - 0.12) * side,
      0.15,
      0.42,
    );
  }
  const arrow = addGroup(group, [0, ARROW_Y, 0.3]);
  const green = smooth(0x5cc43a, { emissive: 0x2f7a22, emissiveIntensity: 0.6 });
  // A cone with four sides has a corner in front; an eighth of a turn brings a flat side forward,
  // in line with the shaft.
  add(arrow, gCone(0.24, 0.28, 4), green, 0, 0.14, 0, false).rotation.y = Math.PI / 4;
  add(arrow, gBox(0.13, 0.22, 0.13), green, 0, -0.1, 0, false);
  return { arrow, plaqueMaterial: plaqueFace().plaqueMaterial };
}

/** Draws the house's level on the plaque, and draws it again once the page's font is loaded. */
export function paintPlaque(level: number, maxLevel: number): void {
  const { context, texture } = plaqueFace();
  if (!context) return;
  const repaintFace = () => {
    drawPlaque(context, level, maxLevel);
    // three.js uploads a canvas again only when this flag is set; without it the old face would
    // stay.
    texture.needsUpdate = true;
  };
  repaintFace();
  // Text on a canvas does not change by itself when a font arrives, hence the second drawing. If
  // loading fails, the empty handler leaves the first one, in a fallback font, as it is.
  document.fonts.load('40px "Lilita One"').then(repaintFace, () => {});
}

type Context2D = CanvasRenderingContext2D;

/**
 * Fills first and strokes second, so the line stays whole on top of the fill; a missing colour
 * skips its step. The line width is whatever the caller has set, and the path stays current
 * afterwards, which drawPlaque uses for clipping.
 */
function drawBox(
  context: Context2D,
  [x, y, width, height]: readonly number[],
  radius: number,
  fillColour?: string,
  lineColour?: string,
) {
  context.beginPath();
  context.roundRect(x ?? 0, y ?? 0, width ?? 0, height ?? 0, radius);
  if (fillColour) {
    context.fillStyle = fillColour;
    context.fill();
  }
  if (!lineColour) return;
  context.strokeStyle = lineColour;
  context.stroke();
}

/** Colours of the plaque's title: green while the house can be upgraded, golden at its highest level. */
const UPGRADE_COLOURS = { fill: '#4caf3a', top: '#7cd35a', line: '#2f7a22', ink: '#1f5a14' };
const MAX_LEVEL_COLOURS = { fill: '#e0a82a', top: '#f5c94a', line: '#8a5a10', ink: '#6b3f0a' };

function drawPlaque(context: Context2D, level: number, maxLevel: number) {
  context.clearRect(0, 0, CANVAS_WIDTH, CANVAS_HEIGHT);
  drawBox(context, [0, 0, CANVAS_WIDTH, CANVAS_HEIGHT], 26, '#fbf0d6');
  context.lineWidth = 10;
  drawBox(context, [12, 12, CANVAS_WIDTH - 24, CANVAS_HEIGHT - 24], 20, undefined, '#c99a5b');

  const isMaxLevel = level >= maxLevel;
  const colours = isMaxLevel ? MAX_LEVEL_COLOURS : UPGRADE_COLOURS;
  drawBox(context, [26, 30, 548, 132], 22, colours.fill);
  // The clip takes the path that drawBox has just left, so the lighter upper 45% follows the
  // band's rounded corners. Without the restore, everything drawn later would be cut to the band.
  // The outline comes after it to keep its full width.
  context.save();
  context.clip();
  context.fillStyle = colours.top;
  context.fillRect(26, 30, 548, 132 * 0.45);
  context.restore();
  context.lineWidth = 8;
  drawBox(context, [26, 30, 548, 132], 22, undefined, colours.line);
  drawTitle(context, isMaxLevel ? 'NÍVEL MÁXIMO' : 'SUBIR DE NÍVEL', colours.ink);

  drawCottage(context);
  context.textAlign = 'left';
  const drawLine = (text: string, fontSize: number, color: string, y: number) => {
    context.font = `${fontSize}px ${FONT}`;
    context.fillStyle = color;
    context.fillText(text, 290, y);
  };
  drawLine('Casa', 44, '#7a5a3a', 238);
  drawLine(`Nível ${level}`, 74, '#4a2a12', 304);
  drawLine(`de ${maxLevel}`, 38, '#9a7a55', 364);
  // Centres the row for any number of stars: with five, the centres are at x 116, 208, 300, 392
  // and 484. At level 3 the first three are lit.
  for (let i = 0; i < maxLevel; i++)
    drawStar(context, CANVAS_WIDTH / 2 + (i - (maxLevel - 1) / 2) * 92, 432, i < level);
}

/** Draws the title as large as it fits. */
function drawTitle(context: Context2D, text: string, ink: string) {
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  let fontSize = 88;
  const measureTitleWidth = () => {
    context.font = `${fontSize}px ${FONT}`;
    return context.measureText(text).width;
  };
  // Measuring also sets the context's font, so after the loop the chosen size is already active.
  // It shrinks from 88 in steps of 2 and stops at 22 even if the text is still too wide.
  while (measureTitleWidth() > 490 && fontSize > 22) fontSize -= 2;
  context.lineJoin = 'round';
  context.lineWidth = 12;
  context.strokeStyle = ink;
  // The outline goes first: the white fill then covers its inner half and the letters keep their
  // full thickness.
  context.strokeText(text, CANVAS_WIDTH / 2, 100);
  context.fillStyle = '#fff';
  context.fillText(text, CANVAS_WIDTH / 2, 100);
}

function drawCottage(context: Context2D) {
  context.lineWidth = 6;
  drawBox(context, [72, 290, 156, 100], 4, '#f1dcb0', '#4a2a12');
  // The roof's base at y 294 overlaps the walls, which begin at 290, and so hides their upper
  // edge.
  context.beginPath();
  context.moveTo(50, 294);
  context.lineTo(150, 210);
  context.lineTo(250, 294);
  context.closePath();
  context.fillStyle = '#b8432f';
  context.fill();
  context.strokeStyle = '#4a2a12';
  context.stroke();
  drawBox(context, [130, 334, 40, 56], 4, '#7a4a24');
  for (const x of [86, 184]) drawBox(context, [x, 316, 30, 28], 3, '#8fc8e8');
}

function drawStar(context: Context2D, x: number, y: number, isLit: boolean) {
  context.beginPath();
  // Ten corners, 36 degrees apart, alternate between radius 34 and 15.3. The first is straight up,
  // at (x, y - 34), because y grows downwards on a canvas.
  for (let i = 0; i < 10; i++) {
    const angle = (i * Math.PI) / 5 - Math.PI / 2;
    const radius = i % 2 ? 34 * 0.45 : 34;
    context.lineTo(x + Math.cos(angle) * radius, y + Math.sin(angle) * radius);
  }
  context.closePath();
  context.fillStyle = isLit ? '#ffd23a' : '#e2d3b0';
  context.fill();
  context.lineWidth = 5;
  context.strokeStyle = isLit ? '#a86b14' : '#c4ae84';
  context.stroke();
}

import { caes } from '../../defence/guard/dogs/dogs';
import { currentAlarmPlace } from '../../defence/guard/tower/alarm';
import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { animals } from '../../farm/animals/animals';
import { deer } from '../../farm/deer/deer';
import { isAlive, slimes } from '../../farm/haunts/haunt';
import { player, playerPosOnFarm } from '../../farm/player';
import { workers } from '../../farm/workers/worker';
import { net } from '../../online/net';
import type { Context2D } from './map-drawing';
import { way } from './way';

/** Converts a position in the world into one on a map's canvas, in pixels. */
export type ToCanvas = (x: number, z: number) => readonly [x: number, y: number];

/** Colour of the player's arrow. */
const ARROW_COLOUR = '#ffd84a';
/** Colour of the edge around the player's arrow and around the dots of deer. */
const EDGE_COLOUR = '#4a2a12';
/** Colour of the destination's pin, and of danger. */
export const RED = '#e5473a';

export function drawDisc(
  context: Context2D,
  x: number,
  y: number,
  radius: number,
  fillColour: string,
  edgeColour: string,
  edgeWidth = 0.35 * radius,
) {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fillStyle = fillColour;
  context.fill();
  context.lineWidth = Math.max(1, edgeWidth);
  context.strokeStyle = edgeColour;
  context.stroke();
}

/** Draws an arrowhead in the direction that the player faces. */
export function drawArrowhead(
  context: Context2D,
  x: number,
  y: number,
  size: number,
  fillColour: string,
  edgeColour: string,
) {
  context.save();
  context.translate(x, y);
  context.rotate(Math.PI - player.yaw);
  context.beginPath();
  context.moveTo(0, -size);
  context.lineTo(0.75 * size, 0.8 * size);
  context.lineTo(0, 0.35 * size);
  context.lineTo(-0.75 * size, 0.8 * size);
  context.closePath();
  context.lineJoin = 'round';
  context.lineWidth = Math.max(1.5, 0.22 * size);
  context.strokeStyle = edgeColour;
  context.stroke();
  context.fillStyle = fillColour;
  context.fill();
  context.restore();
}

/** Draws the destination's pin, with its tip on the given point. */
export function mapPin(context: Context2D, x: number, y: number, size: number): void {
  context.beginPath();
  context.moveTo(x, y);
  context.bezierCurveTo(
    x - 1.1 * size,
    y - 1.3 * size,
    x - 0.7 * size,
    y - 2.3 * size,
    x,
    y - 2.3 * size,
  );
  context.bezierCurveTo(x + 0.7 * size, y - 2.3 * size, x + 1.1 * size, y - 1.3 * size, x, y);
  context.fillStyle = RED;
  context.fill();
  context.lineWidth = Math.max(1.2, 0.2 * size);
  context.strokeStyle = '#fff';
  context.stroke();
  context.beginPath();
  context.arc(x, y - 1.55 * size, 0.38 * size, 0, 2 * Math.PI);
  context.fillStyle = '#fff';
  context.fill();
}

/** Dots that are more than this many pixels outside the canvas aren't drawn. */
const DOT_MARGIN = 12;

/** Draws the player, everything else that moves, and the destination on a map. */
export function mapDots(context: Context2D, toCanvas: ToCanvas, pixelsPerMetre: number): void {
  const dotRadius = Math.max(2.2, Math.min(5, 1.1 * pixelsPerMetre));
  const { width, height } = context.canvas;
  const drawDot = (pos: Pos, size: number, fillColour: string, edgeColour = '#fff') => {
    const [x, y] = toCanvas(pos.x, pos.z);
    const isOutside =
      x < -DOT_MARGIN || x > width + DOT_MARGIN || y < -DOT_MARGIN || y > height + DOT_MARGIN;
    if (!isOutside) drawDisc(context, x, y, size * dotRadius, fillColour, edgeColour);
  };
  for (const animal of animals) drawDot(animal.pos, 0.75, '#fffaf0', '#6b5a44');
  for (const animal of deer)
    drawDot(animal.pos, 0.8, animal.isDead ? '#8a5a33' : '#c99a5e', EDGE_COLOUR);
  for (const worker of workers) if (!worker.isHidden) drawDot(worker.pos, 1, '#3f8fd8');
  for (const haunt of slimes) if (isAlive(haunt)) drawDot(haunt.pos, 1, RED);
  for (const peer of net.peers.values())
    if (peer.seen && !peer.isInside) drawDot(peer, 1.05, '#a463d8');
  if (way.destination)
    mapPin(context, ...toCanvas(way.destination.x, way.destination.z), 1.6 * dotRadius);
  const { x, z } = playerPosOnFarm();
  drawArrowhead(context, ...toCanvas(x, z), 1.9 * dotRadius, ARROW_COLOUR, EDGE_COLOUR);
  const dogRadius = 0.8 * Math.min(4.5, Math.max(2, pixelsPerMetre));
  for (const dog of caes) {
    drawDisc(
      context,
      ...toCanvas(dog.pos.x, dog.pos.z),
      dogRadius,
      dog.isWounded ? '#7a6a55' : '#a8662e',
      '#fff',
      1,
    );
  }
  const alarm = currentAlarmPlace();
  if (alarm) drawAlarm(context, ...toCanvas(alarm.x, alarm.z));
}

/** Marks the place of an alarm: a dot, and a ring that spreads from it. */
function drawAlarm(context: Context2D, x: number, y: number) {
  const progress = (2.5 * game.time) % 1;
  context.beginPath();
  context.arc(x, y, 4 + 10 * progress, 0, 2 * Math.PI);
  context.lineWidth = 2.5;
  context.strokeStyle = `rgb(229 71 58 / ${1 - progress})`;
  context.stroke();
  context.beginPath();
  context.arc(x, y, 3.5, 0, 2 * Math.PI);
  context.fillStyle = RED;
  context.fill();
}

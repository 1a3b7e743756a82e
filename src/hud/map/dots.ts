import { caes } from '../../defence/guard/dogs/dogs';
import { currentAlarmPlace } from '../../defence/guard/tower/alarm';
import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { animals } from '../../farm/animals/animals';
import { deer } from '../../farm/deer/deer';
import { isAlive, slimes } from '../../farm/haunts/haunt';
import { outdoorPos, player } from '../../farm/player';
import { workers } from '../../farm/workers/worker';
import { net } from '../../online/net';
import type { Context2D } from './picture';
import { way } from './way';

/** Converts a position in the world into one on a drawing. */
export type ToMap = (x: number, z: number) => readonly [x: number, y: number];

/** Colour of the player's arrow. */
const ARROW_COLOUR = '#ffd84a';
/** Colour of the arrow's edge. */
const EDGE_COLOUR = '#4a2a12';
/** Colour of the destination's pin, and of danger. */
export const RED = '#e5473a';

export function drawDisc(
  g: Context2D,
  x: number,
  y: number,
  r: number,
  fill: string,
  edge: string,
  w = 0.35 * r,
) {
  g.beginPath();
  g.arc(x, y, r, 0, 2 * Math.PI);
  g.fillStyle = fill;
  g.fill();
  g.lineWidth = Math.max(1, w);
  g.strokeStyle = edge;
  g.stroke();
}

/** Draws an arrowhead in the direction that the player faces. */
export function drawArrowhead(
  g: Context2D,
  x: number,
  y: number,
  s: number,
  fill: string,
  edge: string,
) {
  g.save();
  g.translate(x, y);
  g.rotate(Math.PI - player.yaw);
  g.beginPath();
  g.moveTo(0, -s);
  g.lineTo(0.75 * s, 0.8 * s);
  g.lineTo(0, 0.35 * s);
  g.lineTo(-0.75 * s, 0.8 * s);
  g.closePath();
  g.lineJoin = 'round';
  g.lineWidth = Math.max(1.5, 0.22 * s);
  g.strokeStyle = edge;
  g.stroke();
  g.fillStyle = fill;
  g.fill();
  g.restore();
}

/** Draws the destination's pin, with its tip on the given point. */
export function mapPin(g: Context2D, x: number, y: number, s: number): void {
  g.beginPath();
  g.moveTo(x, y);
  g.bezierCurveTo(x - 1.1 * s, y - 1.3 * s, x - 0.7 * s, y - 2.3 * s, x, y - 2.3 * s);
  g.bezierCurveTo(x + 0.7 * s, y - 2.3 * s, x + 1.1 * s, y - 1.3 * s, x, y);
  g.fillStyle = RED;
  g.fill();
  g.lineWidth = Math.max(1.2, 0.2 * s);
  g.strokeStyle = '#fff';
  g.stroke();
  g.beginPath();
  g.arc(x, y - 1.55 * s, 0.38 * s, 0, 2 * Math.PI);
  g.fillStyle = '#fff';
  g.fill();
}

/** Distance in pixels beyond the drawing's edge from which a dot is no longer visible. */
const DOT_MARGIN = 12;

/** Draws everything that moves, on a map with k pixels for each metre. */
export function mapDots(g: Context2D, to: ToMap, k: number): void {
  const r = Math.max(2.2, Math.min(5, 1.1 * k));
  const { width, height } = g.canvas;
  const drawAt = (at: Pos, size: number, fill: string, edge = '#fff') => {
    const [x, y] = to(at.x, at.z);
    const isOutside =
      x < -DOT_MARGIN || x > width + DOT_MARGIN || y < -DOT_MARGIN || y > height + DOT_MARGIN;
    if (!isOutside) drawDisc(g, x, y, size * r, fill, edge);
  };
  for (const a of animals) drawAt(a.pos, 0.75, '#fffaf0', '#6b5a44');
  for (const d of deer) drawAt(d.pos, 0.8, d.dead ? '#8a5a33' : '#c99a5e', EDGE_COLOUR);
  for (const w of workers) if (!w.hidden) drawAt(w.pos, 1, '#3f8fd8');
  for (const s of slimes) if (isAlive(s)) drawAt(s.pos, 1, RED);
  for (const p of net.peers.values()) if (p.seen && !p.in) drawAt(p, 1.05, '#a463d8');
  if (way.to) mapPin(g, ...to(way.to.x, way.to.z), 1.6 * r);
  const { x, z } = outdoorPos();
  drawArrowhead(g, ...to(x, z), 1.9 * r, ARROW_COLOUR, EDGE_COLOUR);
  const dog = 0.8 * Math.min(4.5, Math.max(2, k));
  for (const c of caes) {
    drawDisc(g, ...to(c.pos.x, c.pos.z), dog, c.down ? '#7a6a55' : '#a8662e', '#fff', 1);
  }
  const alarm = currentAlarmPlace();
  if (alarm) drawAlarm(g, ...to(alarm.x, alarm.z));
}

/** Draws a dot with rings that spread from it. */
function drawAlarm(g: Context2D, x: number, y: number) {
  const p = (2.5 * game.time) % 1;
  g.beginPath();
  g.arc(x, y, 4 + 10 * p, 0, 2 * Math.PI);
  g.lineWidth = 2.5;
  g.strokeStyle = `rgb(229 71 58 / ${1 - p})`;
  g.stroke();
  g.beginPath();
  g.arc(x, y, 3.5, 0, 2 * Math.PI);
  g.fillStyle = RED;
  g.fill();
}

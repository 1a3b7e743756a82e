import { fence } from '../../defence/fence/fence';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { buyable, CELL, cellRect, owned, type Rect, SALE } from '../../engine/world/land';
import { HOUSE, MARKET, WELL, WORLD_R } from '../../engine/world/landmarks';
import { POND } from '../../engine/world/pond';
import { PATHS } from '../../engine/world/roads';
import { rocks } from '../../engine/world/rocks';
import { coastAt, onBeach, SEA, seaK } from '../../engine/world/sea';
import { buildObs } from '../../engine/world/solid';
import { trees } from '../../engine/world/trees';
import { isRipe, tileCentre, tiles } from '../../farm/beds';
import { type Building, buildings, paths, sites } from '../../farm/buildings';
import { BUILDS, footprint } from '../../farm/catalogue';
import { MINE } from '../../places/mine/mouth';
import { MURAL } from '../../production/market/board';

/** The map of the whole world: pixels for each metre, and half its side in metres. */
export const MAPA = { ppm: 4, half: WORLD_R + 2 };

export const MAP_C = {
  fora: '#2d4a2b',
  chao: '#7db14b',
  meu: '#9fd165',
  venda: 'rgb(255 255 255 / 0.18)',
  estrada: '#d8b67c',
  pedraC: '#c9c3b6',
  terra: '#8a5a33',
  molhada: '#5c3b22',
  broto: '#5fbf3a',
  pronto: '#ffd84a',
  pinho: '#2f6b3a',
  copa: '#3f8a2e',
  toco: '#7a5a3a',
  pedra: '#9d998f',
  cerca: '#6b3f1f',
  madeira: '#c58a4c',
  telhado: '#d2493f',
  agua: '#4aa8d8',
  areia: '#dcc78d',
  rocha: '#77736c',
};

export type Context2D = CanvasRenderingContext2D;

const createCanvas = () => {
  const sheet = document.createElement('canvas');
  sheet.width = sheet.height = 2 * MAPA.half * MAPA.ppm;
  const g = sheet.getContext('2d');
  // from here on, coordinates are in metres
  g?.setTransform(MAPA.ppm, 0, 0, MAPA.ppm, MAPA.half * MAPA.ppm, MAPA.half * MAPA.ppm);
  return { sheet, g };
};

function drawDot(g: Context2D, x: number, z: number, r: number, color: string) {
  g.fillStyle = color;
  g.beginPath();
  g.arc(x, z, Math.max(0.2, r), 0, 2 * Math.PI);
  g.fill();
}

/** Draws a rectangle, at least `minSize` metres wide and high, so that it stays visible. */
function drawRect(g: Context2D, { x0, x1, z0, z1 }: Rect, color: string, minSize = 0) {
  const w = Math.max(minSize, x1 - x0);
  const h = Math.max(minSize, z1 - z0);
  g.fillStyle = color;
  g.fillRect((x0 + x1 - w) / 2, (z0 + z1 - h) / 2, w, h);
}

const rectAround = (x: number, z: number, w: number, d: number): Rect => ({
  x0: x - w / 2,
  x1: x + w / 2,
  z0: z - d / 2,
  z1: z + d / 2,
});
const shrinkRect = ({ x0, x1, z0, z1 }: Rect, m: number): Rect => ({
  x0: x0 + m,
  x1: x1 - m,
  z0: z0 + m,
  z1: z1 - m,
});

function drawDashedRect(g: Context2D, r: Rect, dash: number, wide: number, color: string) {
  g.save();
  g.setLineDash([dash, dash]);
  g.lineWidth = wide;
  g.strokeStyle = color;
  g.strokeRect(r.x0, r.z0, r.x1 - r.x0, r.z1 - r.z0);
  g.restore();
}

/** The parts of the map that never change: roads, water, pier and mine. */
const staticLayer = once(() => {
  const { sheet, g } = createCanvas();
  if (!g) return sheet;
  g.lineCap = 'round';
  g.lineWidth = 2;
  g.strokeStyle = MAP_C.estrada;
  for (const [ax, az, bx, bz] of PATHS) {
    g.beginPath();
    g.moveTo(ax, az);
    g.lineTo(bx, bz);
    g.stroke();
  }
  drawDot(g, POND.x, POND.z, POND.r + 0.8, MAP_C.areia);
  drawDot(g, POND.x, POND.z, POND.r, MAP_C.agua);
  for (let a = SEA.a - SEA.half - 0.1; a <= SEA.a + SEA.half + 0.1; a += 0.018) {
    for (let r = 52; r < 96; r += 1.5) {
      const x = r * Math.cos(a);
      const z = r * Math.sin(a);
      if (seaK(x, z) < 0.3) continue;
      const distanceFromCoast = r - coastAt(x, z);
      if (distanceFromCoast > -8)
        drawDot(g, x, z, 1.1, distanceFromCoast > -0.5 ? MAP_C.agua : MAP_C.areia);
    }
  }
  for (let r = SEA.pierR0; r <= SEA.pierR1; r += 0.8) {
    drawDot(g, r * Math.cos(SEA.pierA), r * Math.sin(SEA.pierA), 0.9, '#8a5a33');
  }
  const { x, z } = MINE;
  drawRect(g, { x0: x - 4.5, x1: x + 4.5, z0: z - 6, z1: z - 0.9 }, MAP_C.rocha);
  drawRect(g, { x0: x - 1.1, x1: x + 1.1, z0: z - 1.9, z1: z - 0.9 }, '#1d1712');
  return sheet;
});

const BUILDING_COLOURS: Record<string, string> = { casa_trab: '#3f6fa8', celeiro: '#b8402f' };

function drawBuilding(g: Context2D, b: Building) {
  const { type, x, z, rot } = b;
  const row = BUILDS[type];
  if (!row) return;
  if (b.fruit) drawDot(g, x, z, 1.1, '#4f9a34');
  else if (row.w < 1.5) drawDot(g, x, z, 0.5, type === 'luminaria' ? '#ffd84a' : MAP_C.madeira);
  else {
    const color = row.animal ? '#d9c08a' : (BUILDING_COLOURS[type] ?? MAP_C.madeira);
    drawRect(g, footprint(type, x, z, rot), color);
  }
}

function drawLand(g: Context2D) {
  g.fillStyle = MAP_C.fora;
  g.fillRect(-MAPA.half, -MAPA.half, 2 * MAPA.half, 2 * MAPA.half);
  drawDot(g, 0, 0, WORLD_R, MAP_C.chao);
  for (const cell of owned) drawRect(g, cellRect(cell), MAP_C.meu);
  for (const cell of SALE.filter(buyable)) {
    drawRect(g, cellRect(cell), MAP_C.venda);
    drawDashedRect(g, shrinkRect(cellRect(cell), 1), CELL / 8, 0.5, 'rgb(255 255 255 / 0.7)');
  }
}

function drawField(g: Context2D) {
  for (const path of paths) {
    const { x, z } = tileCentre(path);
    drawRect(g, rectAround(x, z, 1.5, 1.5), MAP_C.pedraC);
  }
  for (const tile of tiles.values()) {
    if (!tile.soil) continue;
    drawRect(g, rectAround(tile.x, tile.z, 1.44, 1.44), tile.wet ? MAP_C.molhada : MAP_C.terra);
    if (tile.crop) drawDot(g, tile.x, tile.z, 0.38, isRipe(tile) ? MAP_C.pronto : MAP_C.broto);
  }
  for (const { x, z, s, stage } of rocks)
    if (stage !== 'gone') drawDot(g, x, z, 0.6 * s, MAP_C.pedra);
  for (const { x, z, s, stage, pine } of trees) {
    if (stage === 'gone' || onBeach(x, z)) continue;
    if (stage === 'tree') drawDot(g, x, z, 0.95 * s, pine ? MAP_C.pinho : MAP_C.copa);
    else drawDot(g, x, z, 0.35, MAP_C.toco);
  }
}

function drawBuildings(g: Context2D) {
  const house = footprint('casa', HOUSE.x, HOUSE.z, HOUSE.rot);
  drawRect(g, house, MAP_C.telhado);
  drawRect(g, shrinkRect(house, 0.4), '#e8695d');
  drawDot(g, WELL.x, WELL.z, 1.1, '#8d8a83');
  drawDot(g, WELL.x, WELL.z, 0.6, MAP_C.agua);
  drawRect(g, rectAround(MARKET.x, MARKET.z, 3.2, 1.2), '#d2493f');
  for (let k = 0; k < 4; k++) {
    drawRect(g, rectAround(MARKET.x - 1.4 + 0.8 * k, MARKET.z, 0.4, 1.2), '#fff4dc');
  }
  drawRect(g, rectAround(MURAL.x, MURAL.z, 2.2, 0.6), MAP_C.cerca);
  for (const b of buildings) drawBuilding(g, b);
  for (const o of buildObs) drawRect(g, o, MAP_C.cerca, 0.25);
  for (const { type, x, z, rot } of sites) {
    if (BUILDS[type]) drawDashedRect(g, footprint(type, x, z, rot), 1, 0.3, '#fff4dc');
  }
  for (const p of fence.secs) drawRect(g, p.obs, p.broken ? '#e5473a' : MAP_C.cerca, 0.4);
  for (const p of fence.doors) if (p.built) drawRect(g, p.obs, '#5a3a22', 0.4);
}

const worldCanvas = once(createCanvas);
let drawnAt = -99;

/** Seconds of play after which the map is drawn again. */
const REDRAW_INTERVAL = 3;

/** The map of the whole world. Draws it again if it is too old, or if `now` is set. */
export function mapLayer(now = false): HTMLCanvasElement {
  const { sheet, g } = worldCanvas();
  if (!g || (!now && Math.abs(game.time - drawnAt) < REDRAW_INTERVAL)) return sheet;
  drawnAt = game.time;
  drawLand(g);
  g.drawImage(staticLayer(), -MAPA.half, -MAPA.half, 2 * MAPA.half, 2 * MAPA.half);
  drawField(g);
  drawBuildings(g);
  return sheet;
}

/** Draws a part of the map: `r` metres in each direction around a point, on a square of `size` pixels. */
export function drawMapArea(g: Context2D, cx: number, cz: number, r: number, size: number): void {
  const { half, ppm } = MAPA;
  const x = (cx - r + half) * ppm;
  const z = (cz - r + half) * ppm;
  const side = 2 * r * ppm;
  g.fillStyle = MAP_C.fora;
  g.fillRect(0, 0, size, size);
  g.drawImage(mapLayer(), x, z, side, side, 0, 0, size, size);
}

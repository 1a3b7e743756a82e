import { fence } from '../../defence/fence/fence';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { buildObs } from '../../engine/world/colliders';
import { buyable, CELL, cellRect, owned, type Rect, SALE } from '../../engine/world/land';
import { HOUSE, MARKET, WELL, WORLD_R } from '../../engine/world/landmarks';
import { POND } from '../../engine/world/pond';
import { PATHS } from '../../engine/world/roads';
import { rocks } from '../../engine/world/rocks';
import { coastAt, onBeach, SEA, seaK } from '../../engine/world/sea';
import { trees } from '../../engine/world/trees';
import { isRipe, tileCentre, tiles } from '../../farm/beds';
import { type Building, buildings, paths, sites } from '../../farm/buildings';
import { BUILDS, footprint } from '../../farm/catalogue';
import { MINE } from '../../places/mine/entrance';
import { MURAL } from '../../production/market/board';

/** Scale and size of the map of the whole world. */
const MAPA = {
  pixelsPerMetre: 4,
  /** half its width, in metres; from the pier, the minimap shows the sea far beyond the world's edge */
  half: WORLD_R + 18,
};

/** Colours of the map. */
export const MAP_C = {
  fora: '#2d4a2b', // outside the world
  chao: '#7db14b', // ground
  meu: '#9fd165', // the player's land
  venda: 'rgb(255 255 255 / 0.18)', // land for sale
  estrada: '#d8b67c', // roads
  pedraC: '#c9c3b6', // stone paths
  terra: '#8a5a33', // dry beds
  molhada: '#5c3b22', // watered beds
  broto: '#5fbf3a', // growing crops
  pronto: '#ffd84a', // ripe crops
  pinho: '#2f6b3a', // conifers
  copa: '#3f8a2e', // other trees
  toco: '#7a5a3a', // stumps
  pedra: '#9d998f', // rocks
  cerca: '#6b3f1f', // fence
  madeira: '#c58a4c', // most buildings, and small things such as scarecrows
  telhado: '#d2493f', // roofs
  agua: '#4aa8d8', // water
  areia: '#dcc78d', // sand
  rocha: '#77736c', // cliff with the mine
};

export type Context2D = CanvasRenderingContext2D;

const createCanvas = () => {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 2 * MAPA.half * MAPA.pixelsPerMetre;
  const context = canvas.getContext('2d');
  // from here on, coordinates are in metres
  context?.setTransform(
    MAPA.pixelsPerMetre,
    0,
    0,
    MAPA.pixelsPerMetre,
    MAPA.half * MAPA.pixelsPerMetre,
    MAPA.half * MAPA.pixelsPerMetre,
  );
  return { canvas, context };
};

function drawDot(context: Context2D, x: number, z: number, radius: number, colour: string) {
  context.fillStyle = colour;
  context.beginPath();
  context.arc(x, z, Math.max(0.2, radius), 0, 2 * Math.PI);
  context.fill();
}

/** Draws a rectangle, at least `minSize` metres wide and high, so that it stays visible. */
function drawRect(context: Context2D, { x0, x1, z0, z1 }: Rect, colour: string, minSize = 0) {
  const width = Math.max(minSize, x1 - x0);
  const height = Math.max(minSize, z1 - z0);
  context.fillStyle = colour;
  context.fillRect((x0 + x1 - width) / 2, (z0 + z1 - height) / 2, width, height);
}

const rectAround = (x: number, z: number, width: number, depth: number): Rect => ({
  x0: x - width / 2,
  x1: x + width / 2,
  z0: z - depth / 2,
  z1: z + depth / 2,
});
const shrinkRect = ({ x0, x1, z0, z1 }: Rect, margin: number): Rect => ({
  x0: x0 + margin,
  x1: x1 - margin,
  z0: z0 + margin,
  z1: z1 - margin,
});

function drawDashedRect(
  context: Context2D,
  rect: Rect,
  dashLength: number,
  lineWidth: number,
  colour: string,
) {
  context.save();
  context.setLineDash([dashLength, dashLength]);
  context.lineWidth = lineWidth;
  context.strokeStyle = colour;
  context.strokeRect(rect.x0, rect.z0, rect.x1 - rect.x0, rect.z1 - rect.z0);
  context.restore();
}

/** The parts of the map that never change: roads, water, pier and mine. */
const staticLayer = once(() => {
  const { canvas, context } = createCanvas();
  if (!context) return canvas;
  context.lineCap = 'round';
  context.lineWidth = 2;
  context.strokeStyle = MAP_C.estrada;
  for (const [startX, startZ, endX, endZ] of PATHS) {
    context.beginPath();
    context.moveTo(startX, startZ);
    context.lineTo(endX, endZ);
    context.stroke();
  }
  drawDot(context, POND.x, POND.z, POND.radius + 0.8, MAP_C.areia);
  drawDot(context, POND.x, POND.z, POND.radius, MAP_C.agua);
  for (
    let angle = SEA.centerAngle - SEA.half - 0.1;
    angle <= SEA.centerAngle + SEA.half + 0.1;
    angle += 0.018
  ) {
    for (let radius = 52; radius < 106; radius += 1.5) {
      const x = radius * Math.cos(angle);
      const z = radius * Math.sin(angle);
      if (seaK(x, z) < 0.3) continue;
      const distanceFromCoast = radius - coastAt(x, z);
      if (distanceFromCoast > -8)
        drawDot(context, x, z, 1.3, distanceFromCoast > -0.5 ? MAP_C.agua : MAP_C.areia);
    }
  }
  for (let radius = SEA.pierStart; radius <= SEA.pierEnd; radius += 0.8) {
    drawDot(
      context,
      radius * Math.cos(SEA.pierAngle),
      radius * Math.sin(SEA.pierAngle),
      0.9,
      '#8a5a33',
    );
  }
  const { x, z } = MINE;
  drawRect(context, { x0: x - 4.5, x1: x + 4.5, z0: z - 6, z1: z - 0.9 }, MAP_C.rocha);
  drawRect(context, { x0: x - 1.1, x1: x + 1.1, z0: z - 1.9, z1: z - 0.9 }, '#1d1712');
  return canvas;
});

const BUILDING_COLOURS: Record<string, string> = { casa_trab: '#3f6fa8', celeiro: '#b8402f' };

function drawBuilding(context: Context2D, building: Building) {
  const { type, x, z, quarterTurns } = building;
  const def = BUILDS[type];
  if (!def) return;
  if (building.fruitKind) drawDot(context, x, z, 1.1, '#4f9a34');
  else if (def.width < 1.5)
    drawDot(context, x, z, 0.5, type === 'luminaria' ? '#ffd84a' : MAP_C.madeira);
  else {
    const colour = def.animalKind ? '#d9c08a' : (BUILDING_COLOURS[type] ?? MAP_C.madeira);
    drawRect(context, footprint(type, x, z, quarterTurns), colour);
  }
}

function drawLand(context: Context2D) {
  context.fillStyle = MAP_C.fora;
  context.fillRect(-MAPA.half, -MAPA.half, 2 * MAPA.half, 2 * MAPA.half);
  drawDot(context, 0, 0, WORLD_R, MAP_C.chao);
  for (const cell of owned) drawRect(context, cellRect(cell), MAP_C.meu);
  for (const cell of SALE.filter(buyable)) {
    drawRect(context, cellRect(cell), MAP_C.venda);
    drawDashedRect(context, shrinkRect(cellRect(cell), 1), CELL / 8, 0.5, 'rgb(255 255 255 / 0.7)');
  }
}

function drawField(context: Context2D) {
  for (const path of paths) {
    const { x, z } = tileCentre(path);
    drawRect(context, rectAround(x, z, 1.5, 1.5), MAP_C.pedraC);
  }
  for (const tile of tiles.values()) {
    if (!tile.isTilled) continue;
    drawRect(
      context,
      rectAround(tile.x, tile.z, 1.44, 1.44),
      tile.wet ? MAP_C.molhada : MAP_C.terra,
    );
    if (tile.crop)
      drawDot(context, tile.x, tile.z, 0.38, isRipe(tile) ? MAP_C.pronto : MAP_C.broto);
  }
  for (const { x, z, size, stage } of rocks)
    if (stage !== 'gone') drawDot(context, x, z, 0.6 * size, MAP_C.pedra);
  for (const { x, z, size, stage, pine: isPine } of trees) {
    if (stage === 'gone' || onBeach(x, z)) continue;
    if (stage === 'tree') drawDot(context, x, z, 0.95 * size, isPine ? MAP_C.pinho : MAP_C.copa);
    else drawDot(context, x, z, 0.35, MAP_C.toco);
  }
}

function drawBuildings(context: Context2D) {
  const house = footprint('casa', HOUSE.x, HOUSE.z, HOUSE.quarterTurns);
  drawRect(context, house, MAP_C.telhado);
  drawRect(context, shrinkRect(house, 0.4), '#e8695d');
  drawDot(context, WELL.x, WELL.z, 1.1, '#8d8a83');
  drawDot(context, WELL.x, WELL.z, 0.6, MAP_C.agua);
  drawRect(context, rectAround(MARKET.x, MARKET.z, 3.2, 1.2), '#d2493f');
  for (let stripe = 0; stripe < 4; stripe++) {
    drawRect(context, rectAround(MARKET.x - 1.4 + 0.8 * stripe, MARKET.z, 0.4, 1.2), '#fff4dc');
  }
  drawRect(context, rectAround(MURAL.x, MURAL.z, 2.2, 0.6), MAP_C.cerca);
  for (const building of buildings) drawBuilding(context, building);
  for (const collider of buildObs) drawRect(context, collider, MAP_C.cerca, 0.25);
  for (const { type, x, z, quarterTurns } of sites) {
    if (BUILDS[type])
      drawDashedRect(context, footprint(type, x, z, quarterTurns), 1, 0.3, '#fff4dc');
  }
  for (const section of fence.boundaryPieces)
    drawRect(context, section.obs, section.broken ? '#e5473a' : MAP_C.cerca, 0.4);
  for (const gate of fence.openings) if (gate.built) drawRect(context, gate.obs, '#5a3a22', 0.4);
}

const worldCanvas = once(createCanvas);
let lastDrawTime = -99;

/** Seconds of play after which the map is drawn again. */
const REDRAW_INTERVAL = 3;

/** Returns the map of the whole world, and draws it again if it is too old or if `mustRedraw` is true. */
export function mapLayer(mustRedraw = false): HTMLCanvasElement {
  const { canvas, context } = worldCanvas();
  if (!context || (!mustRedraw && Math.abs(game.time - lastDrawTime) < REDRAW_INTERVAL))
    return canvas;
  lastDrawTime = game.time;
  drawLand(context);
  context.drawImage(staticLayer(), -MAPA.half, -MAPA.half, 2 * MAPA.half, 2 * MAPA.half);
  drawField(context);
  drawBuildings(context);
  return canvas;
}

/**
 * Draws a square part of the map, `size` pixels wide. It shows the world up to `halfWidth` metres from its centre to
 * each side.
 */
export function drawMapArea(
  context: Context2D,
  centreX: number,
  centreZ: number,
  halfWidth: number,
  size: number,
): void {
  const { half: mapHalfWidth, pixelsPerMetre } = MAPA;
  const x = (centreX - halfWidth + mapHalfWidth) * pixelsPerMetre;
  const z = (centreZ - halfWidth + mapHalfWidth) * pixelsPerMetre;
  const sourceSize = 2 * halfWidth * pixelsPerMetre;
  context.fillStyle = MAP_C.fora;
  context.fillRect(0, 0, size, size);
  context.drawImage(mapLayer(), x, z, sourceSize, sourceSize, 0, 0, size, size);
}

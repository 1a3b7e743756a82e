import { cssColour } from '../../engine/core/colours';
import './minimap.css';
import { html, render } from 'lit-html';
import { Color } from 'three';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { $, setHidden } from '../../engine/core/page';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { inside, player, playerPosOnFarm } from '../../farm/player';
import { campAreaAlvos } from '../../missions/marks/targets';
import { AREA, AREAS, type AreaDef, originOf } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { ORE, ores } from '../../places/mine/veins';
import { porto } from '../../places/port/port';
import { setText } from '../../shell/hud';
import { settings } from '../../shell/settings';
import { SETTING_ROWS } from '../../shell/settings-panel';
import { isGem } from '../../valley/gather/gems';
import { VV } from '../../valley/village/residents';
import { mapOpen } from './big-map';
import { drawArrowhead, drawDisc, mapDots, RED, type ToCanvas } from './dots';
import { type Context2D, drawMapArea } from './map-drawing';
import { mapClearWay, updateDestination, way } from './way';

/** Radius of the area that the minimap shows on the farm, in metres. */
const FARM_VIEW_RADIUS = 26;
/** Radius of the area that the minimap shows in a mine, the port or the valley, in metres. */
const AWAY_VIEW_RADIUS = 24;
/** Seconds between two drawings of the minimap. */
const DRAW_INTERVAL = 0.1;

const minimapBox = once(() => {
  const box = document.createElement('div');
  box.id = 'miniMap';
  box.className = 'at-home';
  render(
    html`
      <button id="mmBtn" title="Mapa (N)" aria-label="Abrir o mapa (N)" @click=${mapOpen}>
        <canvas id="mmCv"></canvas><span>N</span>
      </button>
      <div id="mmWay" hidden>
        <i id="mmArr"></i>
        <span><b id="mmWayName"></b><small id="mmWayDist"></small></span>
        <button id="mmWayX" aria-label="Tirar o destino" @click=${mapClearWay}>✕</button>
      </div>
    `,
    box,
  );
  $('hud')?.append(box);
  const canvas = box.querySelector('canvas');
  if (canvas) sizeObserver.observe(canvas);
  return box;
});

/** Side of the minimap in pixels. An observer updates it, because reading it in each frame would force a layout. */
let minimapSize = 100;
const sizeObserver = new ResizeObserver(([entry]) => {
  minimapSize = entry?.contentRect.width || minimapSize;
});

/** Resizes the minimap's canvas to the size at which it is shown, and returns its context. CSS makes it round. */
function prepareCanvas(): { context: Context2D; size: number; pixelRatio: number } | null {
  const canvas = $('mmCv') as HTMLCanvasElement | null;
  const context = canvas?.getContext('2d');
  if (!canvas || !context) return null;
  const pixelRatio = Math.min(2, devicePixelRatio);
  const size = Math.round(minimapSize * pixelRatio);
  if (canvas.width !== size) canvas.width = canvas.height = size;
  return { context, size, pixelRatio };
}

/** Draws the minimap of the farm. */
function mmDraw() {
  const preparedCanvas = prepareCanvas();
  if (!preparedCanvas) return;
  const { context, size, pixelRatio } = preparedCanvas;
  const { x, z } = playerPosOnFarm();
  const pixelsPerMetre = size / (2 * FARM_VIEW_RADIUS);
  const centre = size / 2;
  drawMapArea(context, x, z, FARM_VIEW_RADIUS, size);
  mapDots(
    context,
    (worldX, worldZ) => [
      centre + (worldX - x) * pixelsPerMetre,
      centre + (worldZ - z) * pixelsPerMetre,
    ],
    pixelsPerMetre,
  );
  if (!way.destination) return;
  const dx = way.destination.x - x;
  const dz = way.destination.z - z;
  if (Math.hypot(dx, dz) <= 0.92 * FARM_VIEW_RADIUS) return;
  // the destination is outside the minimap: an arrow at its edge points there
  context.save();
  context.translate(centre, centre);
  context.rotate(Math.atan2(dz, dx));
  context.translate(centre - 7 * pixelRatio, 0);
  drawArrow(context, 7 * pixelRatio, RED, '#fff', 1.5 * pixelRatio);
  context.restore();
}

/** Outline of an arrow along +x. */
const ARROW_OUTLINE: readonly (readonly [x: number, y: number])[] = [
  [1, 0],
  [0, 0.9],
  [0, 0.36],
  [-1, 0.36],
  [-1, -0.36],
  [0, -0.36],
  [0, -0.9],
];

function drawArrow(
  context: Context2D,
  size: number,
  fillColour: string,
  edgeColour: string,
  edgeWidth: number,
) {
  context.beginPath();
  for (const [x, y] of ARROW_OUTLINE) context.lineTo(x * size, y * size);
  context.closePath();
  context.fillStyle = fillColour;
  context.fill();
  context.lineWidth = edgeWidth;
  context.strokeStyle = edgeColour;
  context.stroke();
}

const skyColour = new Color();
const SEA_COLOUR = new Color(0x3d86b8);
/** Returns the minimap's colour around an outdoor place: a mix of the sea's colour and the sky's. */
const surroundingColour = (skyHex: number) =>
  skyColour.setHex(skyHex).lerp(SEA_COLOUR, 0.55).getHex();

/** Draws the minimap of another place: a mine, the port or the valley. */
function mmDrawArea(areaIndex: number, area: AreaDef) {
  const preparedCanvas = prepareCanvas();
  if (!preparedCanvas) return;
  const { context, size, pixelRatio } = preparedCanvas;
  const origin = originOf(areaIndex);
  const { x, z } = player.pos;
  const { picture } = area;
  const pixelsPerMetre = size / (2 * (picture?.viewRadius ?? AWAY_VIEW_RADIUS));
  const centre = size / 2;
  const toCanvas = (worldX: number, worldZ: number) =>
    [centre + (worldX - x) * pixelsPerMetre, centre + (worldZ - z) * pixelsPerMetre] as const;
  const { mapBackgroundColour = area.open ? surroundingColour(area.skyColour) : 0x1d1713 } = area;
  context.fillStyle = picture?.backgroundColour ?? cssColour(mapBackgroundColour);
  context.fillRect(0, 0, size, size);
  context.fillStyle = cssColour(area.floor ?? 0xb7a98c);
  const fillRooms = () => {
    for (const { x0, x1, z0, z1 } of area.rooms) {
      context.fillRect(
        ...toCanvas(origin.x + x0, origin.z + z0),
        (x1 - x0) * pixelsPerMetre,
        (z1 - z0) * pixelsPerMetre,
      );
    }
  };
  if (picture) {
    const { image, x0, z0, pixelsPerMetre: picturePixelsPerMetre } = picture;
    const toCanvasLength = (pixels: number) => (pixels / picturePixelsPerMetre) * pixelsPerMetre;
    context.drawImage(
      image,
      ...toCanvas(origin.x + x0, origin.z + z0),
      toCanvasLength(image.width),
      toCanvasLength(image.height),
    );
  } else {
    fillRooms();
  }
  if (areaIndex === AREA.porto) {
    for (const { spot } of porto.people)
      drawDisc(context, ...toCanvas(spot.x, spot.z), 3 * pixelRatio, '#3f8fd8', '#fff', pixelRatio);
  }
  if (areaIndex === AREA.vale) {
    drawVeins(context, areaIndex, toCanvas, pixelRatio, isGem);
    for (const { x, z } of VV.residents)
      drawDisc(context, ...toCanvas(x, z), 3 * pixelRatio, '#fff4dc', '#4a2a12', pixelRatio);
  }
  if (!area.open) {
    // lighten the floor: a mine's own colour is too dark for such a small map
    context.fillStyle = 'rgb(233 220 192 / 0.45)';
    fillRooms();
    drawVeins(context, areaIndex, toCanvas, pixelRatio);
    drawExits(context, area, origin, toCanvas, size, pixelRatio);
  }
  const pulse = 1 + 0.25 * Math.sin(5 * game.time);
  for (const { x, z } of campAreaAlvos()) {
    const markPoint = clampToRim(toCanvas(x, z), centre, 8 * pixelRatio);
    drawDisc(
      context,
      ...markPoint,
      4.5 * pulse * pixelRatio,
      '#ffd84a',
      '#6b3f12',
      1.6 * pixelRatio,
    );
  }
  drawArrowhead(context, centre, centre, 7 * pixelRatio, RED, '#fff');
}

/** Moves a point that lies outside the round minimap into it, to `rimDistance` pixels from the rim. */
function clampToRim(
  [x, y]: ReturnType<ToCanvas>,
  centre: number,
  rimDistance: number,
): ReturnType<ToCanvas> {
  const scale = Math.min(
    1,
    (centre - rimDistance) / Math.max(1, Math.hypot(x - centre, y - centre)),
  );
  return [centre + (x - centre) * scale, centre + (y - centre) * scale];
}

function drawVeins(
  context: Context2D,
  areaIndex: number,
  toCanvas: ToCanvas,
  pixelRatio: number,
  isKindShown = (_kind: string) => true,
) {
  for (const { areaIndex: veinArea, stage, kind, x, z } of ores) {
    if (veinArea !== areaIndex || stage !== 'ore' || !isKindShown(kind)) continue;
    const isStone = kind === 'pedra';
    const colour = isStone ? '#bdb7ab' : cssColour(ORE[kind]?.colour ?? 0xffffff);
    drawDisc(
      context,
      ...toCanvas(x, z),
      (isStone ? 2.1 : 3.3) * pixelRatio,
      colour,
      'rgb(20 12 6 / 0.9)',
      pixelRatio,
    );
  }
}

/** Marks the ways up and down from a level of the mine. If one is outside the minimap, its mark is at the edge. */
function drawExits(
  context: Context2D,
  area: AreaDef,
  origin: { x: number; z: number },
  toCanvas: ToCanvas,
  size: number,
  pixelRatio: number,
) {
  for (const [z, isWayUp] of [
    [8.4, true],
    [area.stairsZ, false],
  ] as const) {
    if (z === undefined) continue;
    const [x, y] = clampToRim(toCanvas(origin.x, origin.z + z), size / 2, 9 * pixelRatio);
    drawDisc(
      context,
      x,
      y,
      7.5 * pixelRatio,
      isWayUp ? '#4fc36a' : '#ffd84a',
      '#4a2a12',
      2 * pixelRatio,
    );
    context.save();
    context.translate(x, y);
    context.rotate(isWayUp ? -Math.PI / 2 : Math.PI / 2);
    drawArrow(context, 4 * pixelRatio, isWayUp ? '#fff' : '#4a2a12', 'transparent', 0);
    context.restore();
  }
}

/** Updates the box beside the minimap: name, distance and direction of the destination. */
function updateDestinationBox(isHidden: boolean) {
  const box = $('mmWay');
  const { destination } = way;
  if (!box) return;
  setHidden(box, isHidden || !destination);
  if (!destination || isHidden) return;
  const { x, z } = playerPosOnFarm();
  const dx = destination.x - x;
  const dz = destination.z - z;
  setText($('mmWayName'), destination.name);
  setText($('mmWayDist'), `${Math.round(Math.hypot(dx, dz))} m`);
  const angle = Math.round((Math.atan2(dx, -dz) * 180) / Math.PI);
  $('mmArr')?.style.setProperty('rotate', `${angle}deg`);
}

SETTING_ROWS.Jogo.push({
  id: 'stMap',
  label: 'Tamanho do mapinha',
  key: 'mapSize',
  min: 60,
  max: 160,
  step: 10,
});

const redrawMinimap = everySeconds(DRAW_INTERVAL, () => {
  const areaIndex = currentAreaIndex();
  const area = areaIndex >= 0 ? AREAS[areaIndex] : undefined;
  minimapBox().style.setProperty('--size', `${settings.mapSize / 100}`);
  if (area) mmDrawArea(areaIndex, area);
  else mmDraw();
  updateDestinationBox(!!area);
});

FRAME_STEPS.mapa = (dt) => {
  updateDestination();
  const box = minimapBox();
  const areaIndex = currentAreaIndex();
  const area = areaIndex >= 0 ? AREAS[areaIndex] : undefined;
  setHidden(box, game.state === 'menu' || (inside.isAwayFromFarm && !area));
  box.classList.toggle('mina', !!area && !area.open);
  if (!box.hidden) redrawMinimap(dt);
};

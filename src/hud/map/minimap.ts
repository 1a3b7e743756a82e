import { cssColour } from '../../engine/core/colours';
import './minimap.css';
import { html, render } from 'lit-html';
import { Color } from 'three';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { $, setHidden } from '../../engine/core/page';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { inside, outdoorPos, player } from '../../farm/player';
import { campAreaAlvos } from '../../missions/marks/targets';
import { AREA, AREAS, type AreaDef, originOf } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { ORE, ores } from '../../places/mine/veins';
import { porto } from '../../places/port/port';
import { setText } from '../../shell/hud';
import { settings } from '../../shell/settings';
import { SETTING_ROWS } from '../../shell/settings-panel';
import { isGem } from '../../valley/gather/gems';
import { VV } from '../../valley/village/residents';
import { mapOpen } from './big-map';
import { drawArrowhead, drawDisc, mapDots, RED } from './dots';
import { type Context2D, drawMapArea } from './picture';
import { mapClearWay, way, wayFrame } from './way';

/** Radius of the area shown on the farm, in metres. */
const FARM_RADIUS = 26;
/** Radius of the area shown in inner places, in metres. */
const INNER_RADIUS = 24;
/** Interval between two drawings, in seconds. */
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
const sizeObserver = new ResizeObserver(([shown]) => {
  minimapSize = shown?.contentRect.width || minimapSize;
});

/** The minimap's canvas, in the size at which it is shown. CSS makes it round. */
function prepareCanvas(): { g: Context2D; size: number; dpr: number } | null {
  const canvas = $('mmCv') as HTMLCanvasElement | null;
  const g = canvas?.getContext('2d');
  if (!canvas || !g) return null;
  const dpr = Math.min(2, devicePixelRatio);
  const size = Math.round(minimapSize * dpr);
  if (canvas.width !== size) canvas.width = canvas.height = size;
  return { g, size, dpr };
}

function mmDraw() {
  const s = prepareCanvas();
  if (!s) return;
  const { g, size, dpr } = s;
  const { x, z } = outdoorPos();
  const k = size / (2 * FARM_RADIUS);
  const mid = size / 2;
  drawMapArea(g, x, z, FARM_RADIUS, size);
  mapDots(g, (px, pz) => [mid + (px - x) * k, mid + (pz - z) * k], k);
  if (!way.to) return;
  const dx = way.to.x - x;
  const dz = way.to.z - z;
  if (Math.hypot(dx, dz) <= 0.92 * FARM_RADIUS) return;
  // the destination is outside the minimap: an arrow at its edge points there
  g.save();
  g.translate(mid, mid);
  g.rotate(Math.atan2(dz, dx));
  g.translate(mid - 7 * dpr, 0);
  drawArrow(g, 7 * dpr, RED, '#fff', 1.5 * dpr);
  g.restore();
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

function drawArrow(g: Context2D, s: number, fill: string, edge: string, wide: number) {
  g.beginPath();
  for (const [x, y] of ARROW_OUTLINE) g.lineTo(x * s, y * s);
  g.closePath();
  g.fillStyle = fill;
  g.fill();
  g.lineWidth = wide;
  g.strokeStyle = edge;
  g.stroke();
}

const skyColour = new Color();
const SEA_COLOUR = new Color(0x3d86b8);
/** Background colour of an open place: the sea, tinted by the place's sky. */
const surroundingColour = (bg: number) => skyColour.setHex(bg).lerp(SEA_COLOUR, 0.55).getHex();

function mmDrawArea(a: number, area: AreaDef) {
  const s = prepareCanvas();
  if (!s) return;
  const { g, size, dpr } = s;
  const o = originOf(a);
  const { x, z } = player.pos;
  const { picture } = area;
  const k = size / (2 * (picture?.reach ?? INNER_RADIUS));
  const mid = size / 2;
  const to = (px: number, pz: number) => [mid + (px - x) * k, mid + (pz - z) * k] as const;
  const { beyond = area.open ? surroundingColour(area.bg) : 0x1d1713 } = area;
  g.fillStyle = picture?.around ?? cssColour(beyond);
  g.fillRect(0, 0, size, size);
  g.fillStyle = cssColour(area.floor ?? 0xb7a98c);
  const fillRooms = () => {
    for (const { x0, x1, z0, z1 } of area.rooms) {
      g.fillRect(...to(o.x + x0, o.z + z0), (x1 - x0) * k, (z1 - z0) * k);
    }
  };
  if (picture) {
    const { image, x0, z0, perMetre } = picture;
    const wide = (pixels: number) => (pixels / perMetre) * k;
    g.drawImage(image, ...to(o.x + x0, o.z + z0), wide(image.width), wide(image.height));
  } else {
    fillRooms();
  }
  if (a === AREA.porto) {
    for (const { spot } of porto.npcs)
      drawDisc(g, ...to(spot.x, spot.z), 3 * dpr, '#3f8fd8', '#fff', dpr);
  }
  if (a === AREA.vale) {
    drawVeins(g, a, to, dpr, isGem);
    for (const { x, z } of VV.npcs) drawDisc(g, ...to(x, z), 3 * dpr, '#fff4dc', '#4a2a12', dpr);
  }
  if (!area.open) {
    // lighten the floor: a mine's own colour is too dark for such a small map
    g.fillStyle = 'rgb(233 220 192 / 0.45)';
    fillRooms();
    drawVeins(g, a, to, dpr);
    drawExits(g, area, o, to, size, dpr);
  }
  const pulse = 1 + 0.25 * Math.sin(5 * game.time);
  for (const { x, z } of campAreaAlvos()) {
    const at = clampToRim(to(x, z), mid, 8 * dpr);
    drawDisc(g, ...at, 4.5 * pulse * dpr, '#ffd84a', '#6b3f12', 1.6 * dpr);
  }
  drawArrowhead(g, mid, mid, 7 * dpr, RED, '#fff');
}

type ToCanvas = (x: number, z: number) => readonly [number, number];

/** Moves a point outside the round minimap to its edge, `inside` pixels from the rim. */
function clampToRim(
  [px, py]: ReturnType<ToCanvas>,
  mid: number,
  inside: number,
): ReturnType<ToCanvas> {
  const s = Math.min(1, (mid - inside) / Math.max(1, Math.hypot(px - mid, py - mid)));
  return [mid + (px - mid) * s, mid + (py - mid) * s];
}

function drawVeins(
  g: Context2D,
  a: number,
  to: ToCanvas,
  dpr: number,
  shows = (_kind: string) => true,
) {
  for (const { a: at, stage, kind, x, z } of ores) {
    if (at !== a || stage !== 'ore' || !shows(kind)) continue;
    const plain = kind === 'pedra';
    const color = plain ? '#bdb7ab' : cssColour(ORE[kind]?.vein ?? 0xffffff);
    drawDisc(g, ...to(x, z), (plain ? 2.1 : 3.3) * dpr, color, 'rgb(20 12 6 / 0.9)', dpr);
  }
}

/** Draws a mine's exit and its way down, at the minimap's edge if they are farther away. */
function drawExits(
  g: Context2D,
  area: AreaDef,
  o: { x: number; z: number },
  to: ToCanvas,
  size: number,
  dpr: number,
) {
  for (const [z, up] of [
    [8.4, true],
    [area.down, false],
  ] as const) {
    if (z === undefined) continue;
    const [x, y] = clampToRim(to(o.x, o.z + z), size / 2, 9 * dpr);
    drawDisc(g, x, y, 7.5 * dpr, up ? '#4fc36a' : '#ffd84a', '#4a2a12', 2 * dpr);
    g.save();
    g.translate(x, y);
    g.rotate(up ? -Math.PI / 2 : Math.PI / 2);
    drawArrow(g, 4 * dpr, up ? '#fff' : '#4a2a12', 'transparent', 0);
    g.restore();
  }
}

/** Updates the box beside the minimap: name, distance and direction of the destination. */
function updateWayBox(hidden: boolean) {
  const box = $('mmWay');
  const { to } = way;
  if (!box) return;
  setHidden(box, hidden || !to);
  if (!to || hidden) return;
  const { x, z } = outdoorPos();
  const dx = to.x - x;
  const dz = to.z - z;
  setText($('mmWayName'), to.name);
  setText($('mmWayDist'), `${Math.round(Math.hypot(dx, dz))} m`);
  const turn = Math.round((Math.atan2(dx, -dz) * 180) / Math.PI);
  $('mmArr')?.style.setProperty('rotate', `${turn}deg`);
}

SETTING_ROWS.Jogo.push({
  id: 'stMap',
  label: 'Tamanho do mapinha',
  key: 'mapSize',
  least: 60,
  most: 160,
  step: 10,
});

const redraw = everySeconds(DRAW_INTERVAL, () => {
  const a = hereArea();
  const area = a >= 0 ? AREAS[a] : undefined;
  minimapBox().style.setProperty('--size', `${settings.mapSize / 100}`);
  if (area) mmDrawArea(a, area);
  else mmDraw();
  updateWayBox(!!area);
});

STEPS.mapa = (dt) => {
  wayFrame();
  const box = minimapBox();
  const a = hereArea();
  const area = a >= 0 ? AREAS[a] : undefined;
  setHidden(box, game.state === 'menu' || (inside.indoors && !area));
  box.classList.toggle('mina', !!area && !area.open);
  if (!box.hidden) redraw(dt);
};

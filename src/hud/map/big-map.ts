import './big-map.css';
import { html, nothing } from 'lit-html';
import { clamp, nearest } from '../../engine/core/maths';
import { $ } from '../../engine/core/page';
import { ico } from '../../engine/icons/icons';
import { closePanels, toast } from '../../farm/page';
import { inside, outdoorPos } from '../../farm/player';
import { panelKey } from '../../shell/controls/keys';
import { touch } from '../../shell/controls/touch';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { textForControls } from '../../shell/words';
import { mapDots } from './dots';
import { drawMapArea, MAPA, mapLayer } from './picture';
import { type MapPlace, mapPois } from './places';
import { mapClearWay, mapSetWay, way } from './way';

/** Half the side of the area in the close view, in metres. */
const CLOSE_RADIUS = 30;
/** Distance in pixels within which a tap selects a place. */
const TAP_RADIUS = 16;

const shown = { close: false, places: [] as MapPlace[] };

/** The part of the world that the map shows: its centre, and half its side. */
function mapFrameView() {
  const r = shown.close ? CLOSE_RADIUS : MAPA.half;
  const maxOffset = MAPA.half - r;
  const { x, z } = outdoorPos();
  return { cx: clamp(x, -maxOffset, maxOffset), cz: clamp(z, -maxOffset, maxOffset), r };
}

const distanceTo = ({ x, z }: MapPlace) => Math.hypot(x - outdoorPos().x, z - outdoorPos().z);
const isDestination = ({ x, z }: MapPlace) =>
  way.to !== null && Math.hypot(way.to.x - x, way.to.z - z) < 0.5;

function selectPlace({ x, z, name }: MapPlace) {
  mapSetWay(x, z, name);
  // the minimap only shows the way outdoors
  toast(
    inside.indoors
      ? `Destino: ${name}. Quando sair daqui, siga a setinha do mapinha.`
      : `Destino: ${name}. Siga a setinha do mapinha.`,
  );
  closePanels();
}

/** Selects the place next to the tapped point, or the point itself. */
function handleMapClick(e: MouseEvent) {
  const canvas = e.currentTarget as HTMLElement;
  const { left, top, width } = canvas.getBoundingClientRect();
  const { cx, cz, r } = mapFrameView();
  const metres = (2 * r) / width;
  const x = cx - r + (e.clientX - left) * metres;
  const z = cz - r + (e.clientY - top) * metres;
  const place = nearest(shown.places, (p) => Math.hypot(p.x - x, p.z - z), TAP_RADIUS * metres);
  if (place) selectPlace(place);
  else mapSetWay(x, z);
  panel.refresh();
}

/**
 * Puts each name under its pin, or on another side if it would cover something; hides it if there is no room at all.
 */
function placeNames() {
  const pins = [...document.querySelectorAll<HTMLElement>('#mapPins .map-pin')];
  const usedAreas = [...pins, ...document.querySelectorAll('.map-zoom button')].map((pin) => ({
    pin,
    box: pin.getBoundingClientRect(),
  }));
  const map = $('mapView')?.getBoundingClientRect();
  for (const pin of pins) {
    const freeSide = ['under', 'over', 'right', 'left'].find((side) => {
      pin.dataset.name = side;
      const name = pin.querySelector('small')?.getBoundingClientRect();
      if (!name || !map || name.left < map.left || name.right > map.right) return false;
      if (usedAreas.some((other) => other.pin !== pin && areOverlapping(name, other.box)))
        return false;
      usedAreas.push({ pin, box: name });
      return true;
    });
    pin.dataset.name = freeSide ?? 'none';
  }
}

/** Minimum gap between two names, in pixels. */
const NAME_GAP = 3;
const areOverlapping = (a: DOMRect, b: DOMRect) =>
  a.left < b.right + NAME_GAP &&
  b.left < a.right + NAME_GAP &&
  a.top < b.bottom &&
  b.top < a.bottom;

/** Draws the map on its canvas, which must be in the page already. */
function drawMap() {
  const canvas = document.querySelector<HTMLCanvasElement>('#mapCv');
  const g = canvas?.getContext('2d');
  if (!canvas || !g) return;
  const size = Math.round((canvas.clientWidth || 300) * Math.min(2, devicePixelRatio));
  if (canvas.width !== size) canvas.width = canvas.height = size;
  const { cx, cz, r } = mapFrameView();
  const k = size / (2 * r);
  drawMapArea(g, cx, cz, r, size);
  mapDots(g, (x, z) => [(x - cx + r) * k, (z - cz + r) * k], 0.8 * k);
}

function placePin(p: MapPlace) {
  const { cx, cz, r } = mapFrameView();
  const at = (!shown.close && p.pin) || p;
  const u = (at.x - cx + r) / (2 * r);
  const v = (at.z - cz + r) / (2 * r);
  if ((!shown.close && !p.big) || u < 0 || u > 1 || v < 0 || v > 1) return nothing;
  return html`
    <button
      class="map-pin ${p.big ? 'big' : ''} ${isDestination(p) ? 'on' : ''}"
      style="left:${100 * u}%;top:${100 * v}%"
      aria-label=${p.name}
      @click=${() => selectPlace(p)}
    >
      ${ico(p.icon)}<small>${p.name.replace(' à venda', '')}</small>
    </button>
  `;
}

const setZoom = (close: boolean) => () => {
  shown.close = close;
  panel.refresh();
};

const LEGEND = [
  ['#ffd84a', 'Você'],
  ['#3f8fd8', 'Trabalhadores'],
  ['#fffaf0', 'Bichos'],
  ['#e5473a', 'Perigo'],
  ['#a463d8', 'Amigos'],
] as const;

function placeList() {
  const sign = shown.places.find(({ icon }) => icon === 'terreno');
  const list = shown.places.filter(({ go }) => go);
  if (sign) list.push({ ...sign, name: 'Terreno à venda' });
  return list.map(
    (p) => html`
      <button class=${isDestination(p) ? 'on' : ''} @click=${() => selectPlace(p)}>
        ${ico(p.icon)}<b>${p.name}</b><small>${Math.round(distanceTo(p))} m</small>
      </button>
    `,
  );
}

const panel = makePanel({
  id: 'mapPanel',
  title: 'Mapa',
  icon: 'mapa',
  wide: true,
  head: () =>
    html`<p class="map-lede">${textForControls('Toque num lugar (ou no chão) para marcar o destino')}</p>`,
  draw: () => {
    queueMicrotask(() => {
      drawMap();
      placeNames();
    });
    return html`
      <div class="big-map">
        <div id="mapView">
          <canvas id="mapCv" @click=${handleMapClick}></canvas>
          <div id="mapPins">${shown.places.map(placePin)}</div>
          <div class="map-zoom">
            <button id="mapZin" aria-label="Ver de perto" ?disabled=${shown.close} @click=${setZoom(true)}>+</button>
            <button id="mapZout" aria-label="Ver o mundo todo" ?disabled=${!shown.close} @click=${setZoom(false)}>−</button>
          </div>
        </div>
        <aside>
          <h3>Ir para</h3>
          <div id="mapGo">${placeList()}</div>
          <button class="btn plain" id="mapClear" ?disabled=${!way.to} @click=${() => {
            mapClearWay();
            panel.refresh();
          }}>Tirar o destino</button>
          <ul>${LEGEND.map(([color, name]) => html`<li><i style="background:${color}"></i>${name}</li>`)}</ul>
        </aside>
      </div>
    `;
  },
});

/** Opens the large map, with all places that exist now. */
export function mapOpen(): void {
  mapLayer(true);
  shown.places = mapPois();
  panel.open();
}

panelKey('n', panel.isOpen, mapOpen);

HUD_BUTTONS.push({
  home: true,
  id: 'mapBtn',
  label: 'Mapa',
  icon: 'mapa',
  press: mapOpen,
  shown: () => touch.on,
});

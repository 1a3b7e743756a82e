import './big-map.css';
import { html, nothing } from 'lit-html';
import { clamp, nearest } from '../../engine/core/maths';
import { $ } from '../../engine/core/page';
import { ico } from '../../engine/icons/icons';
import { WORLD_R } from '../../engine/world/landmarks';
import { closePanels, toast } from '../../farm/page';
import { inside, playerPosOnFarm } from '../../farm/player';
import { bindPanelKey } from '../../shell/controls/keys';
import { touch } from '../../shell/controls/touch';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { adaptTextToControls } from '../../shell/words';
import { mapDots } from './dots';
import { drawMapArea, mapLayer } from './map-drawing';
import { type MapPlace, mapPois } from './places';
import { mapClearWay, mapSetWay, way } from './way';

/** Half the width of the area that the map shows, in metres: the whole world, or the close view. */
const WORLD_VIEW_HALF_WIDTH = WORLD_R + 2;
const CLOSE_VIEW_HALF_WIDTH = 30;
/** Distance in pixels within which a tap selects a place. */
const TAP_RADIUS = 16;

const mapState = { isCloseView: false, places: [] as MapPlace[] };

/** Returns the part of the world that the map shows: its centre, and half its width in metres. */
function mapFrameView() {
  const halfWidth = mapState.isCloseView ? CLOSE_VIEW_HALF_WIDTH : WORLD_VIEW_HALF_WIDTH;
  const maxOffset = WORLD_VIEW_HALF_WIDTH - halfWidth;
  const { x, z } = playerPosOnFarm();
  return {
    centreX: clamp(x, -maxOffset, maxOffset),
    centreZ: clamp(z, -maxOffset, maxOffset),
    halfWidth,
  };
}

const distanceTo = ({ x, z }: MapPlace) =>
  Math.hypot(x - playerPosOnFarm().x, z - playerPosOnFarm().z);
const isDestination = ({ x, z }: MapPlace) =>
  way.destination !== null && Math.hypot(way.destination.x - x, way.destination.z - z) < 0.5;

function selectPlace({ x, z, name }: MapPlace) {
  mapSetWay(x, z, name);
  // the minimap only shows the way outdoors
  toast(
    inside.isAwayFromFarm
      ? `Destino: ${name}. Quando sair daqui, siga a setinha do mapinha.`
      : `Destino: ${name}. Siga a setinha do mapinha.`,
  );
  closePanels();
}

/** Makes the tapped place the destination, or the tapped point if there is no place near it. */
function handleMapClick(e: MouseEvent) {
  const canvas = e.currentTarget as HTMLElement;
  const { left, top, width } = canvas.getBoundingClientRect();
  const { centreX, centreZ, halfWidth } = mapFrameView();
  const metresPerPixel = (2 * halfWidth) / width;
  const x = centreX - halfWidth + (e.clientX - left) * metresPerPixel;
  const z = centreZ - halfWidth + (e.clientY - top) * metresPerPixel;
  const place = nearest(
    mapState.places,
    (mapPlace) => Math.hypot(mapPlace.x - x, mapPlace.z - z),
    TAP_RADIUS * metresPerPixel,
  );
  if (place) selectPlace(place);
  else mapSetWay(x, z);
}

/**
 * Puts the name of each place under its pin, or on another side of the pin if the name would cover something there.
 * Names for which there is no room are hidden.
 */
function arrangePlaceNames() {
  const pins = [...document.querySelectorAll<HTMLElement>('#mapPins .map-pin')];
  const usedAreas = [...pins, ...document.querySelectorAll('.map-zoom button')].map((element) => ({
    element,
    box: element.getBoundingClientRect(),
  }));
  const mapRect = $('mapCv')?.getBoundingClientRect();
  for (const pin of pins) {
    const freeSide = ['under', 'over', 'right', 'left'].find((side) => {
      pin.dataset.name = side;
      const nameRect = pin.querySelector('small')?.getBoundingClientRect();
      if (!nameRect || !mapRect || !isWithin(nameRect, mapRect)) return false;
      if (
        usedAreas.some(
          (otherArea) => otherArea.element !== pin && areOverlapping(nameRect, otherArea.box),
        )
      )
        return false;
      usedAreas.push({ element: pin, box: nameRect });
      return true;
    });
    pin.dataset.name = freeSide ?? 'none';
  }
}

const isWithin = (inner: DOMRect, outer: DOMRect) =>
  inner.left >= outer.left &&
  inner.right <= outer.right &&
  inner.top >= outer.top &&
  inner.bottom <= outer.bottom;

/** Minimum gap between two names that are side by side on the map, in pixels. */
const NAME_GAP = 3;
const areOverlapping = (first: DOMRect, second: DOMRect) =>
  first.left < second.right + NAME_GAP &&
  second.left < first.right + NAME_GAP &&
  first.top < second.bottom &&
  second.top < first.bottom;

/** Draws the map on its canvas, which must be in the page already. */
function drawMap() {
  const canvas = document.querySelector<HTMLCanvasElement>('#mapCv');
  const context = canvas?.getContext('2d');
  if (!canvas || !context) return;
  const size = Math.round((canvas.clientWidth || 300) * Math.min(2, devicePixelRatio));
  if (canvas.width !== size) canvas.width = canvas.height = size;
  const { centreX, centreZ, halfWidth } = mapFrameView();
  const pixelsPerMetre = size / (2 * halfWidth);
  drawMapArea(context, centreX, centreZ, halfWidth, size);
  mapDots(
    context,
    (x, z) => [
      (x - centreX + halfWidth) * pixelsPerMetre,
      (z - centreZ + halfWidth) * pixelsPerMetre,
    ],
    0.8 * pixelsPerMetre,
  );
}

function placePin(place: MapPlace) {
  const { centreX, centreZ, halfWidth } = mapFrameView();
  const pinPos = (!mapState.isCloseView && place.pinPos) || place;
  const shareX = (pinPos.x - centreX + halfWidth) / (2 * halfWidth);
  const shareY = (pinPos.z - centreZ + halfWidth) / (2 * halfWidth);
  if (
    (!mapState.isCloseView && !place.isOnWorldMap) ||
    shareX < 0 ||
    shareX > 1 ||
    shareY < 0 ||
    shareY > 1
  )
    return nothing;
  return html`
    <button
      class="map-pin ${place.isOnWorldMap ? 'big' : ''} ${isDestination(place) ? 'on' : ''}"
      style="left:${100 * shareX}%;top:${100 * shareY}%"
      aria-label=${place.name}
      @click=${() => selectPlace(place)}
    >
      ${ico(place.icon)}<small>${place.name.replace(' à venda', '')}</small>
    </button>
  `;
}

const setZoom = (isCloseView: boolean) => () => {
  mapState.isCloseView = isCloseView;
};

const LEGEND = [
  ['#ffd84a', 'Você'],
  ['#3f8fd8', 'Trabalhadores'],
  ['#fffaf0', 'Bichos'],
  ['#e5473a', 'Perigo'],
  ['#a463d8', 'Amigos'],
] as const;

function placeList() {
  const landSign = mapState.places.find(({ icon }) => icon === 'terreno');
  const listedPlaces = mapState.places.filter(({ isListed }) => isListed);
  if (landSign) listedPlaces.push({ ...landSign, name: 'Terreno à venda' });
  return listedPlaces.map(
    (place) => html`
      <button class=${isDestination(place) ? 'on' : ''} @click=${() => selectPlace(place)}>
        ${ico(place.icon)}<b>${place.name}</b><small>${Math.round(distanceTo(place))} m</small>
      </button>
    `,
  );
}

const panel = makePanel({
  id: 'mapPanel',
  title: 'Mapa',
  icon: 'mapa',
  isWide: true,
  headerContent: () =>
    html`<p class="map-lede">${adaptTextToControls('Toque num lugar (ou no chão) para marcar o destino')}</p>`,
  draw: () => {
    queueMicrotask(() => {
      drawMap();
      arrangePlaceNames();
    });
    return html`
      <div class="big-map">
        <div id="mapView">
          <canvas id="mapCv" @click=${handleMapClick}></canvas>
          <div id="mapPins">${mapState.places.map(placePin)}</div>
          <div class="map-zoom">
            <button id="mapZin" aria-label="Ver de perto" ?disabled=${mapState.isCloseView} @click=${setZoom(true)}>+</button>
            <button id="mapZout" aria-label="Ver o mundo todo" ?disabled=${!mapState.isCloseView} @click=${setZoom(false)}>−</button>
          </div>
        </div>
        <aside>
          <h3>Ir para</h3>
          <div id="mapGo">${placeList()}</div>
          <button class="btn plain" id="mapClear" ?disabled=${!way.destination} @click=${() => mapClearWay()}>Tirar o destino</button>
          <ul>${LEGEND.map(([colour, name]) => html`<li><i style="background:${colour}"></i>${name}</li>`)}</ul>
        </aside>
      </div>
    `;
  },
});

/** Opens the large map with up-to-date places. */
export function mapOpen(): void {
  mapLayer(true);
  mapState.places = mapPois();
  panel.open();
}

bindPanelKey('n', panel.isOpen, mapOpen);

HUD_BUTTONS.push({
  isHiddenOnVisits: true,
  id: 'mapBtn',
  label: 'Mapa',
  icon: 'mapa',
  onPress: mapOpen,
  isShown: () => touch.on,
});

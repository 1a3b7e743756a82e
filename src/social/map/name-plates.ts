import './name-plates.css';
import { html, nothing, render } from 'lit-html';
import { setFields } from '../../engine/core/set';
import { mwImg, portraitsDrawn } from '../people/faces';
import { mwHoje } from '../people/times';
import type { Person } from '../wire';
import { MUNDO, mapControlAreas } from '../world/state';
import { mapCamera, projectToScreen } from './camera';
import { requestFrame } from './motion';
import { type MapHouse, mapa } from './state';

// Only a few farms on the map have a name plate: the player's own, the developer's, and the one found by the search.

/** A name plate. Its size in pixels includes a margin, which keeps it away from the buttons over the map. */
interface NamePlate {
  house: MapHouse;
  element: HTMLElement;
  width: number;
  height: number;
}

const namePlateState = {
  layer: null as HTMLElement | null,
  namePlates: null as NamePlate[] | null,
  /** areas of the buttons over the map, which name plates must not cover */
  mapControlAreas: null as DOMRect[] | null,
};

export function openNamePlates(): void {
  namePlateState.layer = document.createElement('div');
  namePlateState.layer.className = 'mw-plaques';
  MUNDO.mapLayer?.append(namePlateState.layer);
}

export function closeNamePlates(): void {
  namePlateState.layer?.remove();
  setFields(namePlateState, { layer: null, namePlates: null, mapControlAreas: null });
}

/** Creates the name plates again in the next frame. */
export function resetNamePlates(): void {
  setFields(namePlateState, { namePlates: null, mapControlAreas: null });
  requestFrame();
}
portraitsDrawn.after(() => {
  if (namePlateState.namePlates?.length) resetNamePlates();
});

const crownIcon = html`
  <svg viewBox="0 0 24 24" aria-hidden="true">
    <path d="M3 8l4.5 4L12 5l4.5 7L21 8l-2 10H5z" fill="#e09a1c" stroke="#8a5a0c" stroke-width="1.4" stroke-linejoin="round" />
    <path d="M5.2 19.6h13.6" stroke="#8a5a0c" stroke-width="2" stroke-linecap="round" />
  </svg>
`;

function namePlateContent({
  nick,
  look,
  lvl: level,
  jogou: lastPlayedAt,
  dev: isDeveloper,
  eu: isOwn,
}: Person) {
  if (isDeveloper) {
    return html`${crownIcon}<span>Desenvolvedor<small>${isOwn ? 'Sua fazenda' : `${nick} · criador do jogo`}</small></span>`;
  }
  if (isOwn) return html`${mwImg(nick, look)}<span>Sua fazenda</span>`;
  return html`
    ${mwImg(nick, look)}
    <span>${nick}<small class="lvl">Nv ${level}</small></span>
    ${lastPlayedAt && mwHoje(lastPlayedAt) ? html`<i class="today" title="jogou hoje"></i>` : nothing}
  `;
}

function namePlateClasses(
  { eu: isOwn, dev: isDeveloper, amigo: friendState }: Person,
  isFound: boolean,
) {
  const classes = {
    'mw-plaque': true,
    own: isOwn,
    dev: isDeveloper,
    friend: friendState === 'sim',
    found: isFound,
  };
  return Object.entries(classes)
    .filter(([, isActive]) => isActive)
    .map(([name]) => name)
    .join(' ');
}

function createNamePlates(layer: HTMLElement): NamePlate[] {
  const houses = mapa.farms.filter(({ owner }, i) => owner.eu || owner.dev || i === MUNDO.achou);
  layer.classList.toggle('far', mapCamera.isFar);
  render(
    houses.map((house) => {
      const i = mapa.farms.indexOf(house);
      return html`<div class=${namePlateClasses(house.owner, i === MUNDO.achou)} data-farm=${i}>${namePlateContent(house.owner)}</div>`;
    }),
    layer,
  );
  return [...layer.querySelectorAll<HTMLElement>('.mw-plaque')].map((element, index) => ({
    house: houses[index] as MapHouse,
    element,
    width: element.offsetWidth + 8,
    height: element.offsetHeight + 12,
  }));
}

/** Moves each name plate to its farm, and hides it if it would cover a button over the map. */
export function positionNamePlates(): void {
  const { layer } = namePlateState;
  if (!layer) return;
  namePlateState.namePlates ??= createNamePlates(layer);
  namePlateState.mapControlAreas ??= mapControlAreas();
  const { left, top, width, height } = layer.getBoundingClientRect();
  for (const {
    house,
    element,
    width: namePlateWidth,
    height: namePlateHeight,
  } of namePlateState.namePlates) {
    const screenPoint = projectToScreen(
      house.namePlateX,
      house.namePlateY,
      house.namePlateZ,
      width,
      height,
    );
    const x = screenPoint?.x ?? 0;
    const y = screenPoint?.y ?? 0;
    const isCovered = (area: DOMRect) =>
      x + namePlateWidth / 2 > area.left - left &&
      x - namePlateWidth / 2 < area.right - left &&
      y > area.top - top &&
      y - namePlateHeight < area.bottom - top;
    const isOffScreen = !screenPoint || x < -90 || x > width + 90 || y < -10 || y > height + 80;
    element.style.visibility =
      isOffScreen || y < namePlateHeight || namePlateState.mapControlAreas.some(isCovered)
        ? 'hidden'
        : '';
    element.style.translate = `calc(${x.toFixed(1)}px - 50%) calc(${(y - 10).toFixed(1)}px - 100%)`;
  }
}

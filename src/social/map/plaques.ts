import './plaques.css';
import { html, nothing, render } from 'lit-html';
import { set } from '../../engine/core/set';
import { facesDrawn, mwImg } from '../people/faces';
import { mwHoje } from '../people/words';
import type { Person } from '../wire';
import { coveredAreas, MUNDO } from '../world/state';
import { eye, projectToScreen } from './eye';
import { requestFrame } from './motion';
import { type MapHouse, mapa } from './state';

// Name plates. Only a few farms have one: the player's own, the developer's, and the one found by the search.

/** A name plate, with its size including a margin. */
interface Plaque {
  house: MapHouse;
  node: HTMLElement;
  w: number;
  h: number;
}

const shown = {
  layer: null as HTMLElement | null,
  list: null as Plaque[] | null,
  /** areas of the World's buttons, which name plates must not cover */
  covers: null as DOMRect[] | null,
};

export function openPlaques(): void {
  shown.layer = document.createElement('div');
  shown.layer.className = 'mw-plaques';
  MUNDO.mapa?.append(shown.layer);
}

export function closePlaques(): void {
  shown.layer?.remove();
  set(shown, { layer: null, list: null, covers: null });
}

/** Creates the name plates again in the next frame. */
export function resetPlaques(): void {
  set(shown, { list: null, covers: null });
  requestFrame();
}
facesDrawn.after(() => {
  if (shown.list?.length) resetPlaques();
});

const crownIcon = html`
  <svg viewBox="0 0 24 24" aria-hidden="true">
    <path d="M3 8l4.5 4L12 5l4.5 7L21 8l-2 10H5z" fill="#e09a1c" stroke="#8a5a0c" stroke-width="1.4" stroke-linejoin="round" />
    <path d="M5.2 19.6h13.6" stroke="#8a5a0c" stroke-width="2" stroke-linecap="round" />
  </svg>
`;

function plaqueText({ nick, look, lvl, jogou, dev, eu }: Person) {
  if (dev) {
    return html`${crownIcon}<span>Desenvolvedor<small>${eu ? 'Sua fazenda' : `${nick} · criador do jogo`}</small></span>`;
  }
  if (eu) return html`${mwImg(nick, look)}<span>Sua fazenda</span>`;
  return html`
    ${mwImg(nick, look)}
    <span>${nick}<small class="lvl">Nv ${lvl}</small></span>
    ${jogou && mwHoje(jogou) ? html`<i class="today" title="jogou hoje"></i>` : nothing}
  `;
}

function plaqueClasses({ eu, dev, amigo }: Person, found: boolean) {
  const all = { 'mw-plaque': true, own: eu, dev, friend: amigo === 'sim', found };
  return Object.entries(all)
    .filter(([, on]) => on)
    .map(([name]) => name)
    .join(' ');
}

function createPlaques(layer: HTMLElement): Plaque[] {
  const houses = mapa.casas.filter(({ g }, i) => g.eu || g.dev || i === MUNDO.achou);
  layer.classList.toggle('far', eye.far);
  render(
    houses.map((house) => {
      const i = mapa.casas.indexOf(house);
      return html`<div class=${plaqueClasses(house.g, i === MUNDO.achou)} data-farm=${i}>${plaqueText(house.g)}</div>`;
    }),
    layer,
  );
  return [...layer.querySelectorAll<HTMLElement>('.mw-plaque')].map((node, n) => ({
    house: houses[n] as MapHouse,
    node,
    w: node.offsetWidth + 8,
    h: node.offsetHeight + 12,
  }));
}

/** Moves each name plate to its farm, and hides it if it would cover the World's buttons. */
export function positionPlaques(): void {
  const { layer } = shown;
  if (!layer) return;
  shown.list ??= createPlaques(layer);
  shown.covers ??= coveredAreas();
  const { left, top, width, height } = layer.getBoundingClientRect();
  for (const { house, node, w, h } of shown.list) {
    const at = projectToScreen(house.px, house.y, house.pz, width, height);
    const x = at?.x ?? 0;
    const y = at?.y ?? 0;
    const isCovered = (r: DOMRect) =>
      x + w / 2 > r.left - left &&
      x - w / 2 < r.right - left &&
      y > r.top - top &&
      y - h < r.bottom - top;
    const away = !at || x < -90 || x > width + 90 || y < -10 || y > height + 80;
    node.style.visibility = away || y < h || shown.covers.some(isCovered) ? 'hidden' : '';
    node.style.translate = `calc(${x.toFixed(1)}px - 50%) calc(${(y - 10).toFixed(1)}px - 100%)`;
  }
}

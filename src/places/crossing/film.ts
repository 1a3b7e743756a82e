import './film.css';
import { html, nothing, render } from 'lit-html';
import { pick, randomBetween } from '../../engine/core/random';
import { audio, noise, tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { hourNow } from '../../farm/clock';
import { rainStrength } from '../../farm/weather';
import { AREA } from '../inner/areas';
import { hereArea } from '../inner/walk';
import {
  anchor,
  badge,
  boat,
  cloud,
  fish,
  gull,
  type Shore,
  sailboat,
  silhouette,
  vgOnda,
} from './pictures';

const SHORE_TEXTS: Record<Shore, { name: string; title: string; tips: readonly string[] }> = {
  farm: {
    name: 'Fazenda',
    title: 'De volta à fazenda',
    tips: [
      'Antes de dormir, confira se os cochos estão cheios.',
      'O que sobrou da viagem pode ir para o baú.',
    ],
  },
  port: {
    name: 'Porto',
    title: 'Rumo ao Porto',
    tips: [
      'O mercado e a peixaria do porto pagam mais que a fazenda.',
      'Os moradores do porto têm encomendas para você.',
    ],
  },
  island: {
    name: 'Ilha',
    title: 'Rumo à Ilha do vovô',
    tips: ['A cabana do vovô fica no meio dos coqueiros.', 'O vento está bom para velejar hoje.'],
  },
};

/** Returns where the trip begins. The cove counts as the farm. */
export function vgOrigem(): Shore {
  const a = hereArea();
  if (a === AREA.porto) return 'port';
  return a === AREA.ilha ? 'island' : 'farm';
}

/** Returns where the trip goes, according to its text. */
export function vgDestino(text: string): Shore {
  if (/ilha/i.test(text)) return 'island';
  return /porto/i.test(text) ? 'port' : 'farm';
}

type TimeOfDay = 'night' | 'dawn' | 'day' | 'dusk';

export function vgPeriodo(): TimeOfDay {
  const h = hourNow() % 24;
  if (h >= 20 || h < 6) return 'night';
  if (h < 7.5) return 'dawn';
  return h < 17 ? 'day' : 'dusk';
}

const repeat = (n: number, create: (i: number) => unknown) =>
  Array.from({ length: n }, (_, i) => create(i));
const rnd = (a: number, b: number) => randomBetween(a, b).toFixed(2);

const stars = () =>
  repeat(
    44,
    () => html`<i class="vg-star" style="left:${rnd(1, 99)}%;top:${rnd(2, 44)}%;--s:${rnd(2, 3.6)}px;
      animation-duration:${rnd(1.3, 2.6)}s;animation-delay:-${rnd(0, 2.4)}s"></i>`,
  );

/** Clouds: width, distance from the top in %, seconds to cross the sky, and how many of these have already passed. */
const CLOUDS = [
  [14, 9, 26, 0],
  [9.5, 21, 34, 12],
  [17, 30, 44, 20],
  [8, 5, 30, 6],
] as const;
/** Gulls: the same, and the seconds of a wingbeat. */
const GULLS = [
  [4.4, 14, 4.8, 1.4, 0.55],
  [3, 22, 5.8, 0.2, 0.45],
  [2.4, 9, 6.6, 3.4, 0.62],
] as const;

/** Returns the glitter on the sea, which is densest below the sun or the moon. */
const glints = () =>
  repeat(20, () => {
    const near = 15 * (Math.random() - Math.random());
    const left = Math.random() < 0.6 ? `calc(var(--sx) + ${near.toFixed(1)}%)` : `${rnd(6, 94)}%`;
    return html`<i class="vg-glint" style="left:${left};bottom:${rnd(57, 97)}%;
      animation-duration:${rnd(0.9, 1.9)}s;animation-delay:-${rnd(0, 2)}s"></i>`;
  });

const rain = () =>
  repeat(
    46,
    () => html`<i class="vg-drop" style="left:${rnd(-5, 105)}%;animation-duration:${rnd(0.45, 0.8)}s;
      animation-delay:-${rnd(0, 0.9)}s"></i>`,
  );

const band = (n: number, amp: number, wave: number) =>
  html`<div class="vg-band vg-b${n}">${vgOnda(amp, wave)}</div>`;

function picture(text: string, period: TimeOfDay, isRaining: boolean) {
  const from = vgOrigem();
  const to = vgDestino(text);
  const night = period === 'night';
  const dots = repeat(3, (i) => html`<i style="animation-delay:${0.2 * i}s">.</i>`);
  return html`
    ${night ? [stars(), html`<i class="vg-shot"></i>`] : nothing}
    <i class="vg-sun">${night ? repeat(3, () => html`<b></b>`) : nothing}</i>
    ${CLOUDS.map(
      ([w, top, s, at]) => html`<svg class="vg-cloud" viewBox="0 0 92 42"
        style="--w:${w};top:${top}%;animation-duration:${s}s;animation-delay:-${at}s">${cloud}</svg>`,
    )}
    ${silhouette(from, 'from')}${silhouette(to, 'to')}
    ${
      night
        ? nothing
        : GULLS.map(
            ([w, top, s, at, flap]) => html`<div class="vg-gull" style="--w:${w};top:${top}%;
              animation-duration:${s}s;animation-delay:-${at}s;--flap:${flap}s">${gull}</div>`,
          )
    }
    <div class="vg-sea">
      ${band(1, 5, 40)}${glints()}${band(2, 8, 100)}
      <div class="vg-fish">${fish}</div><i class="vg-ring"></i><i class="vg-ring vg-back"></i>
      <div class="vg-boat">
        ${repeat(6, (i) => html`<i class="vg-foam" style="animation-delay:${-0.25 * i}s"></i>`)}
        ${repeat(4, (i) => html`<i class="vg-spray" style="animation-delay:${-0.25 * i}s"></i>`)}
        <div class="vg-rock">${boat}</div>
      </div>
      ${band(3, 11, 200)}${band(4, 14, 200)}
    </div>
    ${isRaining ? rain() : nothing}
    <div class="vg-dark"></div>
    <div class="vg-title">${anchor}<b>${SHORE_TEXTS[to].title}</b>${anchor}</div>
    <div class="vg-card">
      <div class="vg-route">
        <span class="vg-end">${badge(from)}${SHORE_TEXTS[from].name}</span>
        <span class="vg-bar"><i></i>${sailboat}</span>
        <span class="vg-end vg-there">${badge(to)}${SHORE_TEXTS[to].name}</span>
      </div>
      <p class="vg-text">${text.replace(/[….\s]+$/, '')}${dots}</p>
      <p class="vg-tip"><b>Dica:</b> ${pick(SHORE_TEXTS[to].tips)}</p>
    </div>
  `;
}

let filmElement: HTMLElement | null = null;

function viagemDom(): HTMLElement {
  if (filmElement) return filmElement;
  filmElement = document.createElement('div');
  filmElement.id = 'viagem';
  filmElement.setAttribute('aria-hidden', 'true');
  document.body.append(filmElement);
  return filmElement;
}

/** Shows the film of a trip. Returns the function that fades it out. */
export function viagemMostra(text: string): () => void {
  const film = viagemDom();
  const period = vgPeriodo();
  const isRaining = rainStrength() > 0.1;
  film.className = `n-${period}${isRaining ? ' rain' : ''}`;
  render(nothing, film); // restarts all animations
  render(picture(text, period, isRaining), film);
  void film.offsetWidth;
  film.classList.add('on', 'go');
  viagemSom(period === 'night');
  return () => {
    film.classList.remove('on');
    setTimeout(() => {
      if (film.classList.contains('on')) return;
      film.classList.remove('go');
      render(nothing, film);
    }, 800);
  };
}

function viagemSom(night: boolean) {
  sfx.plant();
  for (const at of [0, 0.42]) {
    tone(1175, 1.1, 'sine', 0.04, 1160, at);
    tone(1760, 0.8, 'sine', 0.018, 1750, at);
  }
  for (const i of [0, 1, 2, 3]) noise(1.2, 0.05, 420 + 60 * i, 0.5, undefined, audio.amb, 0.6 * i);
  if (night) return;
  for (const at of [0.9, 2.3]) {
    tone(1500, 0.16, 'sine', 0.026, 2200, at);
    tone(2200, 0.2, 'sine', 0.02, 1400, at + 0.15);
  }
}

import './celebration.css';
import { html, render, svg } from 'lit-html';
import { once } from '../../engine/core/once';
import { pointAbove } from '../../engine/core/points';
import { burst } from '../../engine/effects/particles';
import { shake } from '../../engine/effects/shake';
import { placeBox, showMessage } from '../../engine/page/messages';
import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { inside, player } from '../../farm/player';
import { levelTitle } from '../../shell/profile/profile';

declare module '../../engine/sound/sfx' {
  interface Sfx {
    /** bright chime for a new level */
    levelChime(output?: SoundOutput): void;
  }
}

sfx.levelChime = (output) => {
  tone(1568, 0.55, 'sine', 0.17, 0, 0, output);
  tone(2093, 0.75, 'sine', 0.13, 0, 0.09, output);
  tone(3136, 0.4, 'sine', 0.05, 0, 0.09, output);
  [1319, 1568, 2093, 2637].forEach((frequency, i) => {
    tone(frequency, 0.18, 'triangle', 0.04, 0, 0.3 + 0.06 * i, output);
  });
};

const repeatDrawing = <T>(count: number, draw: (index: number) => T) =>
  Array.from({ length: count }, (_, index) => draw(index));

const rays = svg`
  <svg class="nv-rays" viewBox="-100 -100 200 200" aria-hidden="true">
    ${repeatDrawing(12, (index) => svg`<path d="M0 0-13-98a99 99 0 0 1 26 0Z" transform="rotate(${30 * index})" />`)}
  </svg>
`;

/** A branch of leaves that curves around the medal's right side. */
const laurelBranch = repeatDrawing(7, (index) => {
  const angle = 62 - 19 * index;
  return svg`
    <g transform="rotate(${angle}) translate(66 0)">
      <ellipse rx="5.2" ry="11" cx="6" transform="rotate(28)" />
      <ellipse rx="5.2" ry="11" cx="-5" transform="rotate(-28)" />
    </g>
  `;
});

const medal = svg`
  <svg class="nv-disc" viewBox="-100 -100 200 200" aria-hidden="true">
    <defs>
      <linearGradient id="nvRim" x2="0" y2="1">
        <stop stop-color="#ffe58a" /><stop offset="1" stop-color="#d98a12" />
      </linearGradient>
      <radialGradient id="nvGold" cx="0.4" cy="0.28" r="0.85">
        <stop stop-color="#fff6cf" /><stop offset="0.5" stop-color="#ffd34f" /><stop offset="1" stop-color="#f0a01e" />
      </radialGradient>
    </defs>
    <g class="nv-ribbon">
      <path d="m-34 34-22 54 19-5 11 15 22-52Z" />
      <path d="m34 34 22 54-19-5-11 15-22-52Z" />
    </g>
    <g class="nv-leaves">${laurelBranch}</g>
    <g class="nv-leaves" transform="scale(-1 1)">${laurelBranch}</g>
    <g fill="url(#nvRim)" stroke="#7a4a26" stroke-width="3.5">
      ${repeatDrawing(16, (index) => svg`<circle cy="-54" r="11" transform="rotate(${22.5 * index})" />`)}
    </g>
    <circle r="56" fill="url(#nvRim)" />
    <circle r="47" fill="url(#nvGold)" stroke="#b66c10" stroke-width="3" />
    <path class="nv-shine" d="M-41-5A41 41 0 0 1-31-27" />
  </svg>
`;

const CONFETTI_COLOURS = ['#ffd84a', '#ff7a6b', '#6fd36a', '#58c0f2', '#c58bf2', '#ff9ec8'];

/** Renders a piece of confetti. Its CSS animation reads the colour, distance, rotation and delay from variables. */
function confetti(index: number) {
  const angle = (2 * Math.PI * index) / 18;
  const distance = 110 + 40 * (index % 3);
  const x = Math.cos(angle) * distance;
  const y = Math.sin(angle) * distance * 0.7 + 40;
  const rotation = (index % 2 ? 1 : -1) * (180 + 20 * index);
  return html`<i style="--c:${CONFETTI_COLOURS[index % 6]};--x:${x.toFixed()}px;--y:${y.toFixed()}px;--turn:${rotation}deg;--late:${0.04 * (index % 4)}s"></i>`;
}

const celebrationBox = once(() => {
  const box = document.createElement('div');
  box.id = 'nivelUp';
  box.setAttribute('role', 'status');
  placeBox(box, 'saysTop', 'nivelUp');
  return box;
});

/** Seconds for which the celebration is shown. */
const CELEBRATION_TIME = 2.9;

export const nivelUp = {
  /** the last level that was celebrated; 0 if unknown */
  lastCelebrated: 0,
};

/** Celebrates a new level. */
export function nivelMostra(level: number): void {
  const box = celebrationBox();
  const title = levelTitle(level);
  const titleIntro = title === levelTitle(level - 1) ? 'Você é' : 'Agora você é';
  render(
    html`
      <div class="nv-medal">
        ${rays}${repeatDrawing(18, confetti)}${medal}<small>NÍVEL</small> <b>${level}</b>
      </div>
      <h2>Subiu de nível!</h2>
      <p>${titleIntro} ${title}</p>
    `,
    box,
  );
  showMessage(box, CELEBRATION_TIME);
  sfx.levelChime();
  if (!inside.isAwayFromFarm) burst(pointAbove(player.pos, 1.6), 0xffd84a, 26, 4, 5, 1.1, 1.2);
  shake(0.12);
}

import './hud.css';
import './hud-new.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { $, restartAnim, setHidden } from '../engine/core/page';
import { set } from '../engine/core/set';
import { everySeconds } from '../engine/core/steps';
import { fmtN } from '../engine/core/texts';
import { BLANK_ICON, ico } from '../engine/icons/icons';
import { bold } from '../engine/page/bold';
import { placeBox } from '../engine/page/says';
import { arrange } from '../farm/building/arrange';
import { placement } from '../farm/building/placing';
import { CYCLE, clockText, DAY_LEN, hourNow, isNight, NIGHT_LEN } from '../farm/clock';
import { bestFood } from '../farm/eating';
import { catOf } from '../farm/items';
import { fullMoon } from '../farm/night';
import { toast } from '../farm/page';
import { inside, player } from '../farm/player';
import { SEASON_LEN, SEASONS, seasonDay, seasonIdx } from '../farm/seasons';
import { rainStrength } from '../farm/weather';
import { openBag } from './backpack/backpack';
import { touch } from './controls/touch';
import { updateTouch } from './controls/touch-controls';
import { slotName, slotOf, updateSlots } from './hotbar';
import { dial, heart, RING_LENGTH, SEASON_ART, SKY_ICONS, type Sky } from './hud-art';
import { HUD_BUTTONS, HUD_LINES, type HudButton, shownButtons } from './hud-buttons';
import { LINE_ART } from './hud-line-art';
import { H2 } from './layout';
import { isHudCovered } from './panels';
import { avatar, ringOffset } from './profile/avatar';
import { profile } from './profile/profile';
import { openProfile } from './profile/profile-panel';
import { openSettings } from './settings';
import { nextTip } from './tips';
import { placeToast } from './toast';
import { textForControls } from './words';

const layer = document.createElement('div');
layer.id = 'hudTop';
$('hud')?.append(layer);

render(
  html`
    <div class="hud-left">
      <button id="profileBtn" @click=${() => game.state === 'playing' && openProfile()}>
        ${avatar('xpRing')}<span id="lvlBadge"></span>
      </button>
      <div class="plate">
        <svg id="dial" viewBox="0 0 64 64" aria-hidden="true">${dial}</svg>
        <div class="when">
          <span id="dayLabel"></span>
          <span id="phase"></span>
          <span id="clock"></span>
        </div>
        <div id="seasonIco"></div>
      </div>
      <div class="purse">
        <span class="pill">
          <img class="ico s" data-icon="moeda" src=${BLANK_ICON} alt="Moedas" /><b id="coins"></b>
        </span>
        <button id="hpWrap" class="pill at-home" aria-label="Vida: comer" @click=${suggestFood}>
          ${heart}
          <span class="life"><i id="hpFill"></i></span>
          <span class="eat">Comer</span>
        </button>
      </div>
    </div>
    <nav class="hud-right" id="hudButtons"></nav>
    <div id="toolName"></div>
  `,
  layer,
);

// Under the top row: what to do next, and lines that stay as long as they are true.
const says = $('saysTop');
if (says) layer.append(says);
const quest = document.createElement('section');
quest.id = 'quest';
quest.className = 'quest at-home';
quest.hidden = true;
quest.innerHTML = '<h3>Objetivo</h3><p id="tip"></p>';
placeBox(quest, 'saysTop', 'quest');
const lines = document.createElement('div');
lines.id = 'hudLines';
lines.hidden = true;
placeBox(lines, 'saysTop', 'hudLines');

// Key presses must reach the game again after a click here.
layer.addEventListener('click', ({ target }) => {
  if (target instanceof Element) target.closest('button')?.blur();
});

const parts = {
  day: $('dayLabel'),
  clock: $('clock'),
  phase: $('phase'),
  dial: $('dial'),
  ring: $('dialProg'),
  sky: $('dialIco'),
  season: $('seasonIco'),
  coins: $('coins'),
  left: layer.querySelector('.hud-left'),
  life: $('hpWrap'),
  fill: $('hpFill'),
  hand: $('toolName'),
  tip: $('tip'),
  face: $('profileBtn'),
  xp: $('xpRing'),
  level: $('lvlBadge'),
  buttons: $('hudButtons'),
};

HUD_BUTTONS.push({
  id: 'bagHud',
  label: 'Mochila',
  icon: 'mochila',
  key: 'Tab',
  press: () => openBag(),
});

if (H2.on) {
  HUD_BUTTONS.push({
    id: 'h2Menu',
    label: 'Menu',
    title: 'Menu e ajustes',
    icon: '',
    // opens the settings, with the profile behind them
    press: () => openProfile() && openSettings('hud'),
  });
}

const buttonHtml = ({
  id,
  home,
  label,
  title,
  short,
  icon,
  key,
  press,
  news,
  done,
}: HudButton) => html`
  <button
    id=${id}
    class="hud-btn ${home ? 'at-home' : ''}"
    title=${title ?? label}
    aria-label=${title ?? label}
    @click=${() => game.state === 'playing' && press()}
  >
    ${(H2.on && (touch.on || !icon) && LINE_ART[id]) || ico(icon)}<b data-short=${short ?? label}><span>${label}</span></b>
    ${key ? html`<kbd>${key}</kbd>` : nothing}
    ${done ? html`<i class="done"><i style="width:${Math.round(100 * done())}%"></i></i>` : nothing}
    ${news?.() ? html`<i class="news">${news()}</i>` : nothing}
  </button>
`;

/** Milliseconds between two checks of the buttons and lines that other modules have added. */
const BUTTONS_INTERVAL = 250;
let buttonsCheckedAt = Number.NEGATIVE_INFINITY;

/** Redraws the buttons and lines that other modules have added, if one of them has changed. */
function updateButtons() {
  const now = performance.now();
  if (now - buttonsCheckedAt < BUTTONS_INTERVAL) return;
  buttonsCheckedAt = now;
  const buttons = shownButtons();
  const marks = buttons
    .map(({ id, icon, news, done }) => [id, icon, news?.(), done?.().toFixed(2)].join())
    .join(';');
  if (hasChanged(parts.buttons, `${touch.on}${marks}`))
    render(buttons.map(buttonHtml), parts.buttons as HTMLElement);
  const told = HUD_LINES.map((line) => ({ text: line(), press: line.press })).filter((l) => l.text);
  if (!hasChanged(lines, told.map((l) => l.text).join('|'))) return;
  lines.hidden = !told.length;
  render(
    told.map(({ text, press }) =>
      press
        ? html`<button class="pill at-home" @click=${press}>${text}</button>`
        : html`<p class="pill">${text}</p>`,
    ),
    lines,
  );
}

/** The value last written to each element: the page is only touched when a value changes. */
const written = new Map<Element, string | number | boolean>();

/** Records the value of an element. Returns true if it has changed. */
function hasChanged(element: Element | null, value: string | number | boolean): element is Element {
  if (!element || written.get(element) === value) return false;
  written.set(element, value);
  return true;
}

/** Writes a text only when it differs from the last one written there. */
export function setText(element: Element | null, text: string): void {
  if (hasChanged(element, text)) element.textContent = text;
}

/** The same for an attribute. */
function setAttribute(element: Element | null, name: string, value: string) {
  if (element?.getAttribute(name) !== value) element?.setAttribute(name, value);
}

/** Updates the HUD. Modules with displays of their own wrap it. */
export const updateHUD = hook((): void => {
  showTime();
  showSeason();
  if (hasChanged(parts.coins, game.coins)) parts.coins.textContent = fmtN(game.coins);
  showLife();
  updateSlots();
  showHand();
  showProfile();
  updateButtons();
  const covered = isHudCovered();
  if (hasChanged(layer.parentElement, covered)) {
    layer.parentElement.inert = covered;
    placeToast();
  }
  showTip();
  updateTouch();
});

/** Seconds between two updates of what changes by itself, such as the clock. */
const UPDATE_INTERVAL = 0.1;
const updateAtInterval = everySeconds(UPDATE_INTERVAL, () => updateHUD());
/** The held tool and the game's state at the last immediate update. */
const lastUpdate = { tool: '', state: '' };

/**
 * Updates the interface, every frame: at once if the player has changed tools or opened something, otherwise at
 * intervals.
 */
export function hudFrame(dt: number): void {
  const { state } = game;
  const { tool } = player;
  if (state === 'menu') return;
  if (tool === lastUpdate.tool && state === lastUpdate.state) {
    updateAtInterval(dt);
    updateTouch();
    return;
  }
  set(lastUpdate, { tool, state });
  updateHUD();
}

/** Shows the help text while something is placed or moved. What to do next is shown by the tasks. */
function showTip() {
  const tip = placement.now || arrange.now ? textForControls(nextTip()) : '';
  if (!hasChanged(parts.tip, tip)) return;
  quest.hidden = !tip;
  render(bold(tip), parts.tip as HTMLElement);
}

// --- day and sky ---

function showTime() {
  const raining = rainStrength() > 0;
  // whole seconds are enough: in one, the dial's ring moves by a third of a pixel
  const step = Math.floor(game.t) + (game.day * 2 + (raining ? 1 : 0)) * CYCLE;
  if (!hasChanged(parts.dial, step)) return;

  const night = isNight();
  const full = night && fullMoon();
  setText(parts.day, `Dia ${game.day}`);
  setText(parts.clock, clockText());
  const phase = full ? 'Lua cheia' : night ? 'Noite' : raining ? 'Chuva' : partOfDay();
  setText(parts.phase, phase);

  const look = night ? 'night' : raining ? 'rain' : phase === 'Fim de tarde' ? 'late' : 'day';
  setAttribute(parts.dial, 'class', look);
  setAttribute(parts.phase, 'class', look);

  const gone = clamp(night ? (game.t - DAY_LEN) / NIGHT_LEN : game.t / DAY_LEN, 0, 1);
  setAttribute(parts.ring, 'stroke-dashoffset', (RING_LENGTH * (1 - gone)).toFixed(1));
  const sky: Sky = full ? 'full' : night ? 'moon' : raining ? 'rain' : 'sun';
  if (hasChanged(parts.sky, sky)) render(SKY_ICONS[sky], parts.sky as HTMLElement);
  // rises in the east, crosses the fields, and sets in the west
  const x = 32 - 17 * Math.cos(Math.PI * gone);
  const y = 39 - 18 * Math.sin(Math.PI * gone);
  setAttribute(parts.sky, 'transform', `translate(${x.toFixed(1)} ${y.toFixed(1)})`);
}

function partOfDay(): string {
  const hour = hourNow();
  return hour < 12 ? 'Manhã' : hour < 18 ? 'Tarde' : 'Fim de tarde';
}

function showSeason() {
  const { season } = parts;
  if (!hasChanged(season, game.day)) return;
  const s = seasonIdx();
  const day = seasonDay();
  const { name } = SEASONS[s];
  const last = day === SEASON_LEN ? ' (amanhã muda a estação)' : '';
  const title = `${name} · dia ${day} de ${SEASON_LEN}${last}`;
  season.className = `season s${s}`;
  season.setAttribute('title', title);
  season.setAttribute('aria-label', title);
  render(
    html`${SEASON_ART[s]}<b>${name}</b><small>${day}/${SEASON_LEN}</small>`,
    season as HTMLElement,
  );
}

// --- the player ---

/** Share of the player's health below which the heart beats. */
const LOW_HEALTH = H2.on ? 0.35 : 0.3;

function showLife() {
  const { hp, maxHp } = player;
  const hurt = hp < maxHp;
  const { life, fill } = parts;
  const beats = hurt || isNight();
  if (life) setHidden(life, !beats);
  if (hasChanged(parts.left, beats)) parts.left.classList.toggle('has-heart', beats);
  // rounded to per cents, with a CSS transition in between: health regenerates a little every frame
  const share = clamp(Math.round((100 * hp) / maxHp), 0, 100);
  if (hasChanged(fill, share)) (fill as HTMLElement).style.width = `${share}%`;
  const looks = `pill at-home${hurt && bestFood() ? ' can-eat' : ''}${hp < maxHp * LOW_HEALTH ? ' low' : ''}`;
  if (hasChanged(life, looks)) life.className = looks;
}

/** Opens the backpack at the food that fits best. Called by pressing the heart. */
function suggestFood() {
  if (game.state !== 'playing') return;
  if (player.hp >= player.maxHp) {
    toast('Sua vida está cheia.');
    return;
  }
  const food = bestFood();
  if (!food) {
    toast('Sem comida na mochila. Colha algo ou cozinhe no fogão.');
    return;
  }
  openBag(food, catOf(food));
}

function showHand() {
  const { hand } = parts;
  if (!hand) return;
  setHidden(hand, inside.indoors);
  const { tool } = player;
  const i = tool ? slotOf(tool) : -1;
  if (!hasChanged(hand, `${i}${tool}${touch.on}`)) return;
  const name = tool ? slotName(tool) : 'Mãos livres';
  hand.textContent = i < 0 || touch.on ? name : `${i + 1} · ${name}`;
  if (H2.on) restartAnim(hand, 'told');
}

function showProfile() {
  const { lvl, xp, name } = profile;
  if (hasChanged(parts.xp, xp + lvl * 1e6))
    parts.xp.setAttribute('stroke-dashoffset', ringOffset());
  if (hasChanged(parts.level, lvl)) parts.level.textContent = H2.on ? `${lvl}` : `Nv ${lvl}`;
  if (hasChanged(parts.face, name + lvl)) {
    parts.face.setAttribute('title', `${name} · Nível ${lvl} (P)`);
    parts.face.setAttribute('aria-label', `Perfil de ${name}, nível ${lvl}`);
  }
}

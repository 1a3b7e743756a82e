import './hud.css';
import './hud-newer-look.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { $, hasValueChanged, restartAnim, setHidden } from '../engine/core/page';
import { setFields } from '../engine/core/set';
import { everySeconds } from '../engine/core/steps';
import { fmtN } from '../engine/core/texts';
import { BLANK_ICON, ico } from '../engine/icons/icons';
import { withBoldWords } from '../engine/page/bold';
import { placeBox } from '../engine/page/messages';
import { isChoosingPlace } from '../farm/building/arrange';
import { CYCLE, clockText, DAY_LEN, hourNow, isNight, NIGHT_LEN } from '../farm/clock';
import { bestFood } from '../farm/eating';
import { backpackTabOf } from '../farm/items';
import { fullMoon } from '../farm/night';
import { toast } from '../farm/page';
import { inside, player } from '../farm/player';
import { SEASON_LEN, SEASONS, seasonDay, seasonIdx } from '../farm/seasons';
import { rainStrength } from '../farm/weather';
import { openBag } from './backpack/backpack';
import { touch } from './controls/touch';
import { updateTouch } from './controls/touch-controls';
import { slotName, slotOf, updateSlots } from './hotbar';
import { dialArt, heartArt, RING_LENGTH, SEASON_ART, SKY_ICONS, type SkyState } from './hud-art';
import { HUD_BUTTONS, HUD_LINES, type HudButton, shownButtons } from './hud-buttons';
import { LINE_ICONS } from './hud-line-art';
import { H2 } from './layout';
import { isHudCovered } from './panels';
import { avatar, unfilledRingLength } from './profile/avatar';
import { profile } from './profile/profile';
import { openProfile } from './profile/profile-panel';
import { openSettings } from './settings';
import { nextTip } from './tips';
import { placeToast } from './toast';
import { adaptTextToControls } from './words';

const topLayer = document.createElement('div');
topLayer.id = 'hudTop';
$('hud')?.append(topLayer);

render(
  html`
    <div class="hud-left">
      <button id="profileBtn" @click=${() => game.state === 'playing' && openProfile()}>
        ${avatar('xpRing')}<span id="lvlBadge"></span>
      </button>
      <div class="plate">
        <svg id="dial" viewBox="0 0 64 64" aria-hidden="true">${dialArt}</svg>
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
        <button id="hpWrap" class="pill at-home" aria-label="Vida: comer" @click=${openBackpackToEat}>
          ${heartArt}
          <span class="life"><i id="hpFill"></i></span>
          <span class="eat">Comer</span>
        </button>
      </div>
    </div>
    <nav class="hud-right" id="hudButtons"></nav>
    <div id="toolName"></div>
  `,
  topLayer,
);

// Under the top row: the tip while something is placed, and lines that other modules show.
const messageColumn = $('saysTop');
if (messageColumn) topLayer.append(messageColumn);
const placingTipBox = document.createElement('section');
placingTipBox.id = 'quest';
placingTipBox.className = 'quest at-home';
placingTipBox.hidden = true;
placingTipBox.innerHTML = '<h3>Objetivo</h3><p id="tip"></p>';
placeBox(placingTipBox, 'saysTop', 'quest');
const hudLines = document.createElement('div');
hudLines.id = 'hudLines';
hudLines.hidden = true;
placeBox(hudLines, 'saysTop', 'hudLines');

// Key presses must reach the game again after a click here.
topLayer.addEventListener('click', ({ target }) => {
  if (target instanceof Element) target.closest('button')?.blur();
});

const hudParts = {
  dayLabel: $('dayLabel'),
  clockLabel: $('clock'),
  phaseLabel: $('phase'),
  dial: $('dial'),
  dialRing: $('dialProg'),
  skyIcon: $('dialIco'),
  seasonBox: $('seasonIco'),
  coinsLabel: $('coins'),
  leftColumn: topLayer.querySelector('.hud-left'),
  healthButton: $('hpWrap'),
  healthBar: $('hpFill'),
  heldToolLabel: $('toolName'),
  placingTipLabel: $('tip'),
  profileButton: $('profileBtn'),
  xpRing: $('xpRing'),
  levelBadge: $('lvlBadge'),
  buttonBar: $('hudButtons'),
};

HUD_BUTTONS.push({
  id: 'bagHud',
  label: 'Mochila',
  icon: 'mochila',
  shortcut: 'Tab',
  onPress: () => openBag(),
});

if (H2.on) {
  HUD_BUTTONS.push({
    id: 'h2Menu',
    label: 'Menu',
    title: 'Menu e ajustes',
    icon: '',
    // opens the settings, with the profile behind them
    onPress: () => openProfile() && openSettings('hud'),
  });
}

const buttonHtml = ({
  id,
  isHiddenOnVisits,
  label,
  title,
  shortLabel,
  icon,
  shortcut,
  onPress,
  badge,
  progress,
}: HudButton) => html`
  <button
    id=${id}
    class="hud-btn ${isHiddenOnVisits ? 'at-home' : ''}"
    title=${title ?? label}
    aria-label=${title ?? label}
    @click=${() => game.state === 'playing' && onPress()}
  >
    ${(H2.on && (touch.on || !icon) && LINE_ICONS[id]) || ico(icon)}<b data-short=${shortLabel ?? label}><span>${label}</span></b>
    ${shortcut ? html`<kbd>${shortcut}</kbd>` : nothing}
    ${progress ? html`<i class="done"><i style="width:${Math.round(100 * progress())}%"></i></i>` : nothing}
    ${badge?.() ? html`<i class="news">${badge()}</i>` : nothing}
  </button>
`;

/** Milliseconds between two checks of the buttons and lines that other modules have added. */
const BUTTONS_CHECK_INTERVAL = 250;
let buttonsCheckedAt = Number.NEGATIVE_INFINITY;

/** Redraws the buttons and lines that other modules have added, if one of them has changed. */
function updateButtons() {
  const now = performance.now();
  if (now - buttonsCheckedAt < BUTTONS_CHECK_INTERVAL) return;
  buttonsCheckedAt = now;
  const buttons = shownButtons();
  const buttonStates = buttons
    .map(({ id, icon, badge, progress }) => [id, icon, badge?.(), progress?.().toFixed(2)].join())
    .join(';');
  if (hasValueChanged(hudParts.buttonBar, `${touch.on}${buttonStates}`))
    render(buttons.map(buttonHtml), hudParts.buttonBar as HTMLElement);
  const shownLines = HUD_LINES.map((line) => ({ text: line(), onPress: line.onPress })).filter(
    (l) => l.text,
  );
  if (!hasValueChanged(hudLines, shownLines.map((l) => l.text).join('|'))) return;
  hudLines.hidden = !shownLines.length;
  render(
    shownLines.map(({ text, onPress }) =>
      onPress
        ? html`<button class="pill at-home" @click=${onPress}>${text}</button>`
        : html`<p class="pill">${text}</p>`,
    ),
    hudLines,
  );
}

/** Writes a text only when it differs from the last one written there. */
export function setText(element: Element | null, text: string): void {
  if (hasValueChanged(element, text)) element.textContent = text;
}

/** Writes an attribute only when it differs from the current one. */
function setAttribute(element: Element | null, name: string, value: string) {
  if (element?.getAttribute(name) !== value) element?.setAttribute(name, value);
}

/** Updates all of the HUD. Modules that have displays of their own wrap it. */
export const updateHUD = hook((): void => {
  drawClock();
  drawSeason();
  if (hasValueChanged(hudParts.coinsLabel, game.coins))
    hudParts.coinsLabel.textContent = fmtN(game.coins);
  drawHealth();
  updateSlots();
  drawHeldTool();
  drawProfile();
  updateButtons();
  const hud = topLayer.parentElement;
  const isCovered = isHudCovered();
  if (hud && hud.inert !== isCovered) hud.inert = isCovered; // opening or closing a window changes it, too
  if (hasValueChanged(hud, isCovered)) placeToast();
  drawPlacingTip();
  updateTouch();
});

/** Seconds between two updates of values that change all the time, such as the clock. */
const UPDATE_INTERVAL = 0.1;
const updateAtInterval = everySeconds(UPDATE_INTERVAL, () => updateHUD());
/** The held tool and the game's state at the last check. A change of either updates the HUD at once. */
const lastToolAndState = { tool: '', state: '' };

/**
 * Updates the interface, every frame: at once if the player has changed tools or opened something, otherwise at
 * intervals.
 */
export function updateHudEveryFrame(dt: number): void {
  const { state } = game;
  const { tool } = player;
  if (state === 'menu') return;
  if (tool === lastToolAndState.tool && state === lastToolAndState.state) {
    updateAtInterval(dt);
    updateTouch();
    return;
  }
  setFields(lastToolAndState, { tool, state });
  updateHUD();
}

/** Shows a tip while a building is placed or moved. */
function drawPlacingTip() {
  const tip = isChoosingPlace() ? adaptTextToControls(nextTip()) : '';
  if (!hasValueChanged(hudParts.placingTipLabel, tip)) return;
  placingTipBox.hidden = !tip;
  render(withBoldWords(tip), hudParts.placingTipLabel as HTMLElement);
}

// --- day and sky ---

function drawClock() {
  const isRaining = rainStrength() > 0;
  // redrawn once a second at most: in that time, the dial's ring moves by only a third of a pixel
  const dialState = Math.floor(game.timeOfDay) + (game.day * 2 + (isRaining ? 1 : 0)) * CYCLE;
  if (!hasValueChanged(hudParts.dial, dialState)) return;

  const isNightNow = isNight();
  const isFullMoon = isNightNow && fullMoon();
  setText(hudParts.dayLabel, `Dia ${game.day}`);
  setText(hudParts.clockLabel, clockText());
  const phase = isFullMoon ? 'Lua cheia' : isNightNow ? 'Noite' : isRaining ? 'Chuva' : partOfDay();
  setText(hudParts.phaseLabel, phase);

  const skyClass = isNightNow
    ? 'night'
    : isRaining
      ? 'rain'
      : phase === 'Fim de tarde'
        ? 'late'
        : 'day';
  setAttribute(hudParts.dial, 'class', skyClass);
  setAttribute(hudParts.phaseLabel, 'class', skyClass);

  const progress = clamp(
    isNightNow ? (game.timeOfDay - DAY_LEN) / NIGHT_LEN : game.timeOfDay / DAY_LEN,
    0,
    1,
  );
  setAttribute(hudParts.dialRing, 'stroke-dashoffset', (RING_LENGTH * (1 - progress)).toFixed(1));
  const skyState: SkyState = isFullMoon ? 'full' : isNightNow ? 'moon' : isRaining ? 'rain' : 'sun';
  if (hasValueChanged(hudParts.skyIcon, skyState))
    render(SKY_ICONS[skyState], hudParts.skyIcon as HTMLElement);
  // sun and moon rise at the left, cross the sky in an arc, and set at the right
  const x = 32 - 17 * Math.cos(Math.PI * progress);
  const y = 39 - 18 * Math.sin(Math.PI * progress);
  setAttribute(hudParts.skyIcon, 'transform', `translate(${x.toFixed(1)} ${y.toFixed(1)})`);
}

function partOfDay() {
  const hour = hourNow();
  return hour < 12 ? 'Manhã' : hour < 18 ? 'Tarde' : 'Fim de tarde';
}

function drawSeason() {
  const { seasonBox } = hudParts;
  if (!hasValueChanged(seasonBox, game.day)) return;
  const index = seasonIdx();
  const day = seasonDay();
  const { name } = SEASONS[index];
  const lastDayNote = day === SEASON_LEN ? ' (amanhã muda a estação)' : '';
  const title = `${name} · dia ${day} de ${SEASON_LEN}${lastDayNote}`;
  seasonBox.className = `season s${index}`;
  seasonBox.setAttribute('title', title);
  seasonBox.setAttribute('aria-label', title);
  render(
    html`${SEASON_ART[index]}<b>${name}</b><small>${day}/${SEASON_LEN}</small>`,
    seasonBox as HTMLElement,
  );
}

// --- the player ---

/** Share of the player's full health below which the heart icon beats. It depends on the interface's look (`H2`). */
const LOW_HEALTH = H2.on ? 0.35 : 0.3;

function drawHealth() {
  const { hp, maxHp } = player;
  const isHurt = hp < maxHp;
  const { healthButton, healthBar } = hudParts;
  const isHeartShown = isHurt || isNight();
  if (healthButton) setHidden(healthButton, !isHeartShown);
  if (hasValueChanged(hudParts.leftColumn, isHeartShown))
    hudParts.leftColumn.classList.toggle('has-heart', isHeartShown);
  // health regenerates a little every frame: the bar changes by whole per cents, and a CSS transition smooths the steps
  const healthPercent = clamp(Math.round((100 * hp) / maxHp), 0, 100);
  if (hasValueChanged(healthBar, healthPercent))
    (healthBar as HTMLElement).style.width = `${healthPercent}%`;
  const healthClasses = `pill at-home${isHurt && bestFood() ? ' can-eat' : ''}${hp < maxHp * LOW_HEALTH ? ' low' : ''}`;
  if (hasValueChanged(healthButton, healthClasses)) healthButton.className = healthClasses;
}

/** Opens the backpack with the most suitable food selected. Called when the player presses the heart. */
function openBackpackToEat() {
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
  openBag(food, backpackTabOf(food));
}

function drawHeldTool() {
  const { heldToolLabel } = hudParts;
  if (!heldToolLabel) return;
  setHidden(heldToolLabel, inside.isAwayFromFarm);
  const { tool } = player;
  const slot = tool ? slotOf(tool) : -1;
  if (!hasValueChanged(heldToolLabel, `${slot}${tool}${touch.on}`)) return;
  const name = tool ? slotName(tool) : 'Mãos livres';
  heldToolLabel.textContent = slot < 0 || touch.on ? name : `${slot + 1} · ${name}`;
  if (H2.on) restartAnim(heldToolLabel, 'told');
}

function drawProfile() {
  const { lvl, xp, name } = profile;
  if (hasValueChanged(hudParts.xpRing, xp + lvl * 1e6))
    hudParts.xpRing.setAttribute('stroke-dashoffset', unfilledRingLength());
  if (hasValueChanged(hudParts.levelBadge, lvl))
    hudParts.levelBadge.textContent = H2.on ? `${lvl}` : `Nv ${lvl}`;
  if (hasValueChanged(hudParts.profileButton, name + lvl)) {
    hudParts.profileButton.setAttribute('title', `${name} · Nível ${lvl} (P)`);
    hudParts.profileButton.setAttribute('aria-label', `Perfil de ${name}, nível ${lvl}`);
  }
}

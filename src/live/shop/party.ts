import './party.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { nowSeconds, onLeaveFarm } from '../../engine/core/later';
import { $, restartAnim, view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { fmtN } from '../../engine/core/texts';
import { ico, iconImage } from '../../engine/icons/icons';
import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { cancelPlacing } from '../../farm/building/placing';
import { netMode } from '../../farm/deed';
import { updateHUD } from '../../shell/hud';
import { registerWindow } from '../../shell/panels';
import { lojaFesta } from './buying';
import { type Chip, lojaChips } from './contents';
import { lojaEmblema } from './emblem';
import { LOJA_PROD } from './products';

// Shows what was bought or given, then lets it fly to the coins and the backpack.

const CONFETTI_COLOURS = ['#ffc93a', '#e2574c', '#5ab0e8', '#7cc243', '#f291b8', '#fff2d4'];
const CONFETTI_COUNT = 34;
/** Seconds after which the celebration closes by itself. */
const CLOSE_DELAY = 4.2;
/** Seconds for which a celebration with a message can't be closed: a tap may have been meant for the game. */
const READING_TIME = 0.9;
/** Seconds for which the coin display may show less than the player has. */
const COINS_TIMEOUT = 15;

const cover = document.createElement('div');
cover.id = 'ljFesta';
cover.hidden = true;
document.body.append(cover);

/** Number of the current celebration. Animations of older ones stop. */
let partyNumber = 0;
/** Coins that the display shows while the new ones are flying there, and until when, in seconds. */
const coinDisplay = { shows: null as number | null, until: 0 };

function updateCoinDisplay() {
  if (coinDisplay.shows !== null && nowSeconds() > coinDisplay.until) coinDisplay.shows = null;
  const coins = $('coins');
  if (coins) coins.textContent = fmtN(coinDisplay.shows ?? game.coins);
}
updateHUD.after(() => {
  if (coinDisplay.shows !== null) updateCoinDisplay();
});

const middleOf = (element: Element | null) => {
  const { x = 0, y = 20, width = innerWidth, height = 0 } = element?.getBoundingClientRect() ?? {};
  return width ? { x: x + width / 2, y: y + height / 2 } : { x: innerWidth / 2, y: 20 };
};

/** Lets an icon fly in an arc to an element of the page. */
function fly(icon: string, from: { x: number; y: number }, to: Element | null, wait: number) {
  const image = iconImage(icon, 'lj-flies');
  document.body.append(image);
  const end = middleOf(to);
  const at = (x: number, y: number, size: number) => `translate(${x}px, ${y}px) scale(${size})`;
  const aside = 180 * Math.random() - 90;
  const flight = image.animate(
    [
      { transform: at(from.x, from.y, 0.6), opacity: 0 },
      { transform: at(from.x + aside, from.y - 40, 1.25), opacity: 1, offset: 0.25 },
      { transform: at(end.x, end.y, 0.55), opacity: 1 },
    ],
    { delay: wait, duration: 620 + 200 * Math.random(), easing: 'ease-in-out', fill: 'both' },
  );
  return flight.finished.then(
    () => image.remove(),
    () => image.remove(),
  );
}

async function flyGoods(nth: number, chips: readonly Chip[], before: number, gain: number) {
  const from = middleOf(cover.querySelector('.lj-badge'));
  const wallet = $('coins');
  const bag = $('bagHud');
  const coins = gain ? Math.min(16, 6 + 2 * Math.round(gain / 1000)) : 0;
  const things = chips.filter(({ icon }) => icon !== 'moeda').slice(0, 6);
  let arrived = 0;
  const flights = Array.from({ length: coins }, async (_, i) => {
    await fly('moeda', from, wallet, 70 * i);
    if (nth !== partyNumber) return;
    arrived++;
    coinDisplay.shows = arrived < coins ? before + Math.round((gain * arrived) / coins) : null;
    updateCoinDisplay();
    tone(1500 + 120 * (i % 4), 0.05, 'square', 0.03);
  });
  const packs = things.map(async ({ icon }, i) => {
    await fly(icon, from, bag, (coins ? 260 : 0) + 110 * i);
    if (nth !== partyNumber) return;
    restartAnim(bag, 'gain');
    if (i === things.length - 1) sfx.pickup();
  });
  await Promise.all([...flights, ...packs]);
  if (nth === partyNumber && gain) sfx.coin();
}

const confetti = () =>
  Array.from({ length: CONFETTI_COUNT }, (_, i) => {
    const r = (from: number, to: number) => from + (to - from) * Math.random();
    const style = [
      `left:${r(2, 98)}%;background:${CONFETTI_COLOURS[i % CONFETTI_COLOURS.length]}`,
      `animation-delay:${r(0, 0.9)}s;animation-duration:${r(1.6, 2.8)}s`,
      `--turn:${r(-540, 540)}deg;--drift:${r(-60, 60)}px`,
    ];
    return html`<i class="lj-paper" style=${style.join(';')}></i>`;
  });

let closeParty: (() => void) | null = null;

lojaFesta.answer((id, before, title = 'Compra concluída!', reason = '') => {
  const p = LOJA_PROD[id];
  if (!p) return;
  closeParty?.();
  const nth = ++partyNumber;
  const chips = lojaChips(p);
  const gain = Math.max(0, game.coins - before);
  set(coinDisplay, {
    shows: gain ? before : null,
    until: nowSeconds() + COINS_TIMEOUT + (reason ? 3600 : 0),
  });
  updateCoinDisplay(); // the display may still be held back by an older celebration
  const opened = nowSeconds();
  let timer = 0;

  const out = () => {
    if (reason && nowSeconds() - opened < READING_TIME) return; // this tap was meant for the game
    end();
    if (gain) coinDisplay.until = nowSeconds() + COINS_TIMEOUT;
    void flyGoods(nth, chips, before, gain);
  };
  const end = () => {
    clearTimeout(timer);
    closeParty = null;
    cover.hidden = true;
    layerClosed();
  };
  closeParty = end;

  const layerClosed = registerWindow({ close: out, pauses: !!reason });
  if (reason) {
    cancelPlacing();
    if (game.state === 'playing') game.state = 'panel';
  } else timer = window.setTimeout(out, CLOSE_DELAY * 1000);

  render(
    html`
      <div class="lj-party" @click=${() => !reason && out()}>
        ${view.reduceMotion ? nothing : confetti()}
        <section class="panel" role="dialog" aria-modal=${!!reason} aria-label=${title}>
          ${reason ? html`<em class="live-ribbon">${netMode() ? '🎁 Presente' : '⏸ Jogo pausado'}</em>` : nothing}
          ${lojaEmblema(p)}
          <h2>${title}</h2>
          <p>${p.nome}</p>
          <div class="lj-what">
            <ul>${chips.map(({ icon, n, name }) => html`<li class="card">${ico(icon, 's')}<b>+${n}</b> ${name}</li>`)}</ul>
            ${reason ? html`<blockquote>💌 ${reason}<footer>Equipe da Tralvina</footer></blockquote>` : nothing}
          </div>
          <button id="ljOk" class="btn go" @click=${(e: Event) => {
            e.stopPropagation();
            out();
          }}>${reason ? 'Oba, valeu!' : 'Oba!'}</button>
        </section>
      </div>
    `,
    cover,
  );
  cover.hidden = false;
  if (reason) $('ljOk')?.focus({ preventScroll: true });
  sfx.level();
  for (const [i, f] of [1320, 1500, 1680, 1860].entries()) {
    tone(f, 0.06, 'square', 0.032, undefined, 0.26 + 0.09 * i);
  }
});

onLeaveFarm(() => {
  partyNumber++;
  closeParty?.();
  coinDisplay.shows = null;
  updateCoinDisplay();
});

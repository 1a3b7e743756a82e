import './celebration.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, restartAnim, view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { fmtN } from '../../engine/core/texts';
import { nowSeconds, onLeaveFarm } from '../../engine/core/timers';
import { ico, iconImage } from '../../engine/icons/icons';
import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { cancelPlacing } from '../../farm/building/placing';
import { multiplayerRole } from '../../farm/deed';
import { updateHUD } from '../../shell/hud';
import { registerWindow } from '../../shell/panels';
import { lojaEmblema } from './badge';
import { lojaFesta } from './buying';
import { lojaChips, type ProductChip } from './contents';
import { LOJA_PROD } from './products';

// Celebrates a purchase or a gift: a window shows the goods, then their icons fly to the coin display and the backpack.

const CONFETTI_COLOURS = ['#ffc93a', '#e2574c', '#5ab0e8', '#7cc243', '#f291b8', '#fff2d4'];
const CONFETTI_COUNT = 34;
/** Seconds after which the celebration closes without a tap. */
const AUTO_CLOSE_DELAY = 4.2;
/** Seconds for which a celebration with a message can't be closed: a tap may have been meant for the game. */
const MIN_OPEN_TIME = 0.9;
/** Seconds for which the coin display may show less than the player has. */
const COINS_TIMEOUT = 15;

const celebrationWindow = document.createElement('div');
celebrationWindow.id = 'ljFesta';
celebrationWindow.hidden = true;
document.body.append(celebrationWindow);

/** Number of the latest celebration. Icons that still fly for an older one have no effect when they arrive. */
let latestCelebrationNumber = 0;
/** State of the coin display, which counts up while the icons of new coins fly to it. */
const coinDisplay = {
  /** amount that is shown meanwhile; null when the display shows the player's real amount */
  shownCoins: null as number | null,
  /** when the display shows the real amount again in any case, in seconds since the page was loaded */
  heldUntil: 0,
};

function updateCoinDisplay() {
  if (coinDisplay.shownCoins !== null && nowSeconds() > coinDisplay.heldUntil)
    coinDisplay.shownCoins = null;
  const coins = $('coins');
  if (coins) coins.textContent = fmtN(coinDisplay.shownCoins ?? game.coins);
}
updateHUD.after(() => {
  if (coinDisplay.shownCoins !== null) updateCoinDisplay();
});

/** Returns the centre of an element on the screen. If the element is hidden, a point at the upper edge. */
const centreOf = (element: Element | null) => {
  const { x = 0, y = 20, width = innerWidth, height = 0 } = element?.getBoundingClientRect() ?? {};
  return width ? { x: x + width / 2, y: y + height / 2 } : { x: innerWidth / 2, y: 20 };
};

/** Makes an icon fly in an arc to an element of the page. `delay` is in ms. */
function flyIcon(
  icon: string,
  start: { x: number; y: number },
  target: Element | null,
  delay: number,
) {
  const image = iconImage(icon, 'lj-flies');
  document.body.append(image);
  const endPoint = centreOf(target);
  const transformAt = (x: number, y: number, size: number) =>
    `translate(${x}px, ${y}px) scale(${size})`;
  const sideOffset = 180 * Math.random() - 90;
  const animation = image.animate(
    [
      { transform: transformAt(start.x, start.y, 0.6), opacity: 0 },
      {
        transform: transformAt(start.x + sideOffset, start.y - 40, 1.25),
        opacity: 1,
        offset: 0.25,
      },
      { transform: transformAt(endPoint.x, endPoint.y, 0.55), opacity: 1 },
    ],
    { delay, duration: 620 + 200 * Math.random(), easing: 'ease-in-out', fill: 'both' },
  );
  return animation.finished.then(
    () => image.remove(),
    () => image.remove(),
  );
}

/** Makes the icons of the goods fly to the coin display, which counts up, and to the backpack button. */
async function flyGoods(
  celebrationNumber: number,
  chips: readonly ProductChip[],
  coinsBefore: number,
  gainedCoins: number,
) {
  const startPoint = centreOf(celebrationWindow.querySelector('.lj-badge'));
  const coinsElement = $('coins');
  const bagElement = $('bagHud');
  const coinIconCount = gainedCoins ? Math.min(16, 6 + 2 * Math.round(gainedCoins / 1000)) : 0;
  const itemChips = chips.filter(({ icon }) => icon !== 'moeda').slice(0, 6);
  let arrivedCount = 0;
  const coinFlights = Array.from({ length: coinIconCount }, async (_, i) => {
    await flyIcon('moeda', startPoint, coinsElement, 70 * i);
    if (celebrationNumber !== latestCelebrationNumber) return;
    arrivedCount++;
    coinDisplay.shownCoins =
      arrivedCount < coinIconCount
        ? coinsBefore + Math.round((gainedCoins * arrivedCount) / coinIconCount)
        : null;
    updateCoinDisplay();
    tone(1500 + 120 * (i % 4), 0.05, 'square', 0.03);
  });
  const itemFlights = itemChips.map(async ({ icon }, i) => {
    await flyIcon(icon, startPoint, bagElement, (coinIconCount ? 260 : 0) + 110 * i);
    if (celebrationNumber !== latestCelebrationNumber) return;
    restartAnim(bagElement, 'gain');
    if (i === itemChips.length - 1) sfx.pickup();
  });
  await Promise.all([...coinFlights, ...itemFlights]);
  if (celebrationNumber === latestCelebrationNumber && gainedCoins) sfx.coin();
}

const confetti = () =>
  Array.from({ length: CONFETTI_COUNT }, (_, i) => {
    const randomBetween = (min: number, max: number) => min + (max - min) * Math.random();
    const style = [
      `left:${randomBetween(2, 98)}%;background:${CONFETTI_COLOURS[i % CONFETTI_COLOURS.length]}`,
      `animation-delay:${randomBetween(0, 0.9)}s;animation-duration:${randomBetween(1.6, 2.8)}s`,
      `--turn:${randomBetween(-540, 540)}deg;--drift:${randomBetween(-60, 60)}px`,
    ];
    return html`<i class="lj-paper" style=${style.join(';')}></i>`;
  });

/** Closes the open celebration at once: the icons of its goods don't fly. null if no celebration is open. */
let closeCelebration: (() => void) | null = null;

lojaFesta.answer((id, coinsBefore, heading = 'Compra concluída!', message = '') => {
  const product = LOJA_PROD[id];
  if (!product) return;
  closeCelebration?.();
  const celebrationNumber = ++latestCelebrationNumber;
  const chips = lojaChips(product);
  const gainedCoins = Math.max(0, game.coins - coinsBefore);
  setFields(coinDisplay, {
    shownCoins: gainedCoins ? coinsBefore : null,
    heldUntil: nowSeconds() + COINS_TIMEOUT + (message ? 3600 : 0),
  });
  updateCoinDisplay(); // an older celebration may still show a smaller amount there
  const openedAt = nowSeconds();
  let closeTimer = 0;

  const closeAndFlyGoods = () => {
    if (message && nowSeconds() - openedAt < MIN_OPEN_TIME) return; // this tap was meant for the game
    if (gainedCoins) coinDisplay.heldUntil = nowSeconds() + COINS_TIMEOUT;
    void flyGoods(celebrationNumber, chips, coinsBefore, gainedCoins);
    closeWindow(); // last, because the goods fly from the badge, and a hidden badge has no position
  };
  const closeWindow = () => {
    clearTimeout(closeTimer);
    closeCelebration = null;
    celebrationWindow.hidden = true;
    unregisterWindow();
  };
  closeCelebration = closeWindow;

  // after a purchase, the player can go on playing; only gifts have a message, which must be read first
  const leavesHudUsable = !message && game.state === 'playing';
  const unregisterWindow = registerWindow({
    element: celebrationWindow,
    close: closeAndFlyGoods,
    pausesGame: !!message,
    leavesHudUsable,
    handleKey: (e) => {
      const closesWindow = ['Enter', 'Escape', ' '].includes(e.key);
      if (closesWindow && !e.repeat) closeAndFlyGoods();
      return closesWindow;
    },
  });
  if (message) cancelPlacing();
  else closeTimer = window.setTimeout(closeAndFlyGoods, AUTO_CLOSE_DELAY * 1000);

  render(
    html`
      <div class="lj-party" @click=${() => !message && closeAndFlyGoods()}>
        ${view.prefersReducedMotion ? nothing : confetti()}
        <section class="panel" role="dialog" aria-modal=${!leavesHudUsable} aria-label=${heading}>
          ${message ? html`<em class="live-ribbon">${multiplayerRole() ? '🎁 Presente' : '⏸ Jogo pausado'}</em>` : nothing}
          ${lojaEmblema(product)}
          <h2>${heading}</h2>
          <p>${product.name}</p>
          <div class="lj-what">
            <ul>${chips.map(({ icon, amountText, name }) => html`<li class="card">${ico(icon, 's')}<b>+${amountText}</b> ${name}</li>`)}</ul>
            ${message ? html`<blockquote>💌 ${message}<footer>Equipe da Tralvina</footer></blockquote>` : nothing}
          </div>
          <button id="ljOk" class="btn go" @click=${(e: Event) => {
            e.stopPropagation();
            closeAndFlyGoods();
          }}>${message ? 'Oba, valeu!' : 'Oba!'}</button>
        </section>
      </div>
    `,
    celebrationWindow,
  );
  celebrationWindow.hidden = false;
  if (!leavesHudUsable) $('ljOk')?.focus({ preventScroll: true });
  sfx.level();
  for (const [i, frequency] of [1320, 1500, 1680, 1860].entries()) {
    tone(frequency, 0.06, 'square', 0.032, undefined, 0.26 + 0.09 * i);
  }
});

onLeaveFarm(() => {
  latestCelebrationNumber++;
  closeCelebration?.();
  coinDisplay.shownCoins = null;
  updateCoinDisplay();
});

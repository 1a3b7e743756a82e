import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { booleanSchema, integer, optionalField, orDefault, text } from '../../engine/core/schemas';
import { SAVED_SECTIONS, section } from '../../engine/core/section';
import { articleOf } from '../../engine/core/texts';
import { banner } from '../../engine/effects/banner';
import { sfx } from '../../engine/sound/sfx';
import { isCrop } from '../../engine/world/crop-kinds';
import { have, take } from '../../farm/bag';
import { actingGuest, deed, multiplayerRole } from '../../farm/deed';
import { itemName } from '../../farm/items';
import { addXp, earn } from '../../farm/money';
import { toast } from '../../farm/page';
import { inSeason } from '../../farm/seasons';
import { STATES_BY_MESSAGE_KEY } from '../../farm/shared';
import { net } from '../../online/net';
import { renderGoal } from '../../production/goal-row';
import { basePrice, payForIncompleteOrder } from '../../production/market/orders';
import { extraOrderCards } from '../../production/market/orders-tab';
import { RESERVED_AMOUNT_GETTERS } from '../../shell/market/trade';
import { festaNow, isFesta } from './fairs';

// The contest of a fair: whoever delivers enough of one item before the day ends wins a prize.

/** A contest. It is saved with the farm and sent to guests, so the keys must not change. */
const contestSchema = v.object({
  /** day of the fair */
  day: integer(1),
  /** item asked for */
  k: text(40),
  /** amount asked for */
  n: integer(1, 1e4),
  /** amount delivered */
  got: orDefault(integer(), 0),
  /** the whole amount was delivered */
  done: orDefault(booleanSchema, false),
  /** id of the guest who delivered the last items; undefined if the host did. The other guests still get a message. */
  by: optionalField(integer()),
  /** coins of the prize */
  coins: integer(0, 1e7),
});
type Contest = v.InferOutput<typeof contestSchema>;

const CONTEST_XP = 30;
/** `contest`: today's contest, or one of an earlier day that `endPastContest` hasn't ended yet. */
const festa = { contest: null as Contest | null };

/** Returns today's contest, or null if there is no fair. */
export function festaEnsure(): Contest | null {
  if (!isFesta()) return null;
  if (festa.contest?.day === game.day) return festa.contest;
  const { items, requestedAmount } = festaNow();
  const item =
    items.find((candidate) => !isCrop(candidate) || inSeason(candidate)) ??
    items.at(-1) ??
    'cenoura';
  const coins = Math.round(requestedAmount * basePrice(item) * 2 + 80);
  festa.contest = { day: game.day, k: item, n: requestedAmount, got: 0, done: false, coins };
  return festa.contest;
}

/** Ends the contest of an earlier day. If it wasn't won, pays for the delivered items. */
export function endPastContest(): void {
  const { contest } = festa;
  if (!contest || contest.day === game.day) return;
  festa.contest = null;
  payForIncompleteOrder(contest, 'concurso da festa');
}

/** Delivers as many of the requested items as the player has. The prize is paid when the amount is complete. */
export const festaDeliver = deed('festa', {}, () => {
  const contest = festaEnsure();
  if (!contest || contest.done) return;
  const { k: item, coins } = contest;
  const addedCount = Math.min(have(item), contest.n - contest.got);
  if (addedCount < 1) {
    toast(`Você não tem ${itemName(item).toLowerCase()} na mochila.`);
    return;
  }
  take(item, addedCount);
  contest.got += addedCount;
  sfx.pickup();
  if (contest.got < contest.n) return;
  contest.done = true;
  contest.by = actingGuest();
  const { name } = festaNow();
  earn(coins, 'pedidos', `concurso d${articleOf(name)} ${name.toLowerCase()}`);
  addXp(CONTEST_XP);
  sfx.level();
  banner('Você ganhou o concurso!', `${name}: +${coins} moedas`);
});

function renderContestCard() {
  const contest =
    multiplayerRole() === 'guest' ? (isFesta() ? festa.contest : null) : festaEnsure();
  if (!contest || contest.day !== game.day) return nothing;
  const { k: item, n: amount, got: deliveredCount, done: isWon, coins } = contest;
  const availableCount = Math.min(have(item), amount - deliveredCount);
  const status = isWon
    ? html`<small>Prêmio ganho! 🎉</small>`
    : availableCount > 0
      ? html`<button class="btn" data-festa @click=${() => festaDeliver({})}>Entregar ${availableCount}</button>`
      : html`<small>Sem ${itemName(item).toLowerCase()} na mochila</small>`;
  return renderGoal({
    icon: item,
    tag: festaNow().name,
    title: `Concurso: ${amount} × ${itemName(item)}`,
    text: 'Só hoje! Bandeirinhas e fogueira estão à venda no Construir.',
    progress: deliveredCount,
    goal: amount,
    coins,
    xp: CONTEST_XP,
    buttonOrNote: status,
  });
}
extraOrderCards.wrap((inner) => () => [renderContestCard(), inner()]);

RESERVED_AMOUNT_GETTERS.festa = (item) => {
  const { contest } = festa;
  const isOpen = isFesta() && contest?.k === item && contest.day === game.day && !contest.done;
  return isOpen ? contest.n - contest.got : 0;
};

const savedSchema = v.nullable(contestSchema);

SAVED_SECTIONS.festa = section({
  read: savedSchema,
  write: () => structuredClone(festa.contest),
  load: (savedContest = null) => {
    festa.contest = savedContest;
  },
});

STATES_BY_MESSAGE_KEY.fe = {
  getState: () => festa.contest,
  schema: savedSchema,
  applyState: (newState) => {
    const previousContest = festa.contest;
    festa.contest = newState as Contest | null;
    const contest = festa.contest;
    if (
      !contest?.done ||
      previousContest?.day !== contest.day ||
      previousContest.done ||
      contest.by === net.me?.id
    )
      return;
    sfx.level();
    banner('A fazenda ganhou o concurso!', `+${contest.coins} moedas`);
  },
};

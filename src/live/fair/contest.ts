import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { flag, integer, optionalField, orDefault, text } from '../../engine/core/outside';
import { SAVED_SECTIONS, section } from '../../engine/core/section';
import { banner } from '../../engine/effects/banner';
import { sfx } from '../../engine/sound/sfx';
import { isCrop } from '../../engine/world/crop-kinds';
import { have, take } from '../../farm/bag';
import { actingGuest, deed, netMode } from '../../farm/deed';
import { itemName } from '../../farm/items';
import { addXp, earn } from '../../farm/money';
import { toast } from '../../farm/page';
import { inSeason } from '../../farm/seasons';
import { SHARED } from '../../farm/shared';
import { net } from '../../online/net';
import { renderGoal } from '../../production/goal-row';
import { basePrice, payForDelivered } from '../../production/market/orders';
import { extraOrderCards } from '../../production/market/orders-tab';
import { RESERVES } from '../../shell/market/trade';
import { festaNow, isFesta } from './fairs';

// The contest of a fair: whoever delivers enough of one item before the day ends wins a prize.

const contestSchema = v.object({
  /** day of the fair */
  day: integer(1),
  k: text(40),
  /** amount asked for */
  n: integer(1, 1e4),
  /** amount delivered */
  got: orDefault(integer(), 0),
  done: orDefault(flag, false),
  /** player who won it, if it wasn't the host; this player has seen the message already */
  by: optionalField(integer()),
  coins: integer(0, 1e7),
});
type Contest = v.InferOutput<typeof contestSchema>;

const XP = 30;
const festa = { now: null as Contest | null };

/** Returns today's contest, or null if there is no fair. */
export function festaEnsure(): Contest | null {
  if (!isFesta()) return null;
  if (festa.now?.day === game.day) return festa.now;
  const { items, n } = festaNow();
  const k = items.find((item) => !isCrop(item) || inSeason(item)) ?? items.at(-1) ?? 'cenoura';
  const coins = Math.round(n * basePrice(k) * 2 + 80);
  festa.now = { day: game.day, k, n, got: 0, done: false, coins };
  return festa.now;
}

/** Ends the contest of an earlier day, and pays for what was delivered in vain. */
export function endContest(): void {
  const { now } = festa;
  if (!now || now.day === game.day) return;
  festa.now = null;
  payForDelivered(now, 'concurso da festa');
}

export const festaDeliver = deed('festa', {}, () => {
  const now = festaEnsure();
  if (!now || now.done) return;
  const { k, coins } = now;
  const m = Math.min(have(k), now.n - now.got);
  if (m < 1) {
    toast(`Você não tem ${itemName(k).toLowerCase()} na mochila.`);
    return;
  }
  take(k, m);
  now.got += m;
  sfx.pickup();
  if (now.got < now.n) return;
  now.done = true;
  now.by = actingGuest();
  const { name } = festaNow();
  earn(coins, 'pedidos', `concurso da ${name.toLowerCase()}`);
  addXp(XP);
  sfx.level();
  banner('Você ganhou o concurso!', `${name}: +${coins} moedas`);
});

function card() {
  const now = netMode() === 'guest' ? (isFesta() ? festa.now : null) : festaEnsure();
  if (!now || now.day !== game.day) return nothing;
  const { k, n, got, done, coins } = now;
  const held = Math.min(have(k), n - got);
  const end = done
    ? html`<small>Prêmio ganho! 🎉</small>`
    : held > 0
      ? html`<button class="btn" data-festa @click=${() => festaDeliver({})}>Entregar ${held}</button>`
      : html`<small>Sem ${itemName(k).toLowerCase()} na mochila</small>`;
  return renderGoal({
    icon: k,
    tag: festaNow().name,
    title: `Concurso: ${n} × ${itemName(k)}`,
    text: 'Só hoje! Bandeirinhas e fogueira estão à venda no Construir.',
    got,
    goal: n,
    coins,
    xp: XP,
    end,
  });
}
extraOrderCards.wrap((inner) => () => [card(), inner()]);

RESERVES.festa = (k) => {
  const { now } = festa;
  const waits = isFesta() && now?.k === k && now.day === game.day && !now.done;
  return waits ? now.n - now.got : 0;
};

const read = v.nullable(contestSchema);

SAVED_SECTIONS.festa = section({
  read,
  write: () => structuredClone(festa.now),
  load: (kept = null) => {
    festa.now = kept;
  },
});

SHARED.fe = {
  now: () => festa.now,
  read,
  take: (value) => {
    const before = festa.now;
    festa.now = value as Contest | null;
    const now = festa.now;
    if (!now?.done || before?.day !== now.day || before.done || now.by === net.me?.id) return;
    sfx.level();
    banner('A fazenda ganhou o concurso!', `+${now.coins} moedas`);
  },
};

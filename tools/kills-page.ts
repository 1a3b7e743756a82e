// In the page that tools/kills.mjs opens: tells that tool each state of the farm before it can leave the device, and
// lays out pieces of play as deeds of the game, each with what it moves.
import { game } from '../src/engine/core/game';
import { mulberry32, pick } from '../src/engine/core/random';
import { set } from '../src/engine/core/set';
import { stage } from '../src/engine/core/stage';
import { cropKeys, seedOf } from '../src/engine/world/crop-kinds';
import { type Bag, bag, writeBag } from '../src/farm/bag';
import { plant, tiles } from '../src/farm/beds';
import { findFreeSpot } from '../src/farm/building/rules';
import { BUILDS } from '../src/farm/catalogue';
import { type GuestAction, netMode, runGuestRequest } from '../src/farm/deed';
import { closeAllPanels } from '../src/farm/page';
import { player } from '../src/farm/player';
import { applyState, serializeGame } from '../src/farm/saved';
import { inSeason } from '../src/farm/seasons';
import { LOJA, lojaComprar, lojaFesta, retryDeliveries } from '../src/live/shop/buying';
import { LOJA_PROD, purchaseKey } from '../src/live/shop/products';
import { CALLERS } from '../src/live/windows';
import { CAMP, offerOf } from '../src/missions/chain/chain';
import { pedNova } from '../src/missions/orders/draw';
import { coopBagOf, sendBag } from '../src/online/coop/bags';
import { fillOrders, market } from '../src/production/market/orders';
import { sellPrice } from '../src/shell/market/trade';
import { ajudaBusca } from '../src/social/help/delivery';

const page = window as unknown as {
  /** where the tool listens */
  desk: string;
  /** takes what was paid */
  lojaCompra(product: string, token: string): void;
};

/** Goes on only when the tool has heard it. */
function tell(what: string, said: object = {}): string {
  const ask = new XMLHttpRequest();
  ask.open('POST', `${page.desk}/${what}`, false);
  ask.send(JSON.stringify(said));
  return ask.responseText;
}

// --- what there is ---

/** So much of each thing, wherever it lies; a friend's and the chest's under names of their own. */
type Sums = Record<string, number>;

// biome-ignore lint/suspicious/noExplicitAny: a farm as it is written, which every room describes for itself
type Written = any;

const named = (things: Sums = {}, whose = '', times = 1): Sums =>
  Object.fromEntries(Object.entries(things).map(([k, n]) => [whose + k, times * n]));

const goodsOf = ({ inv, seeds, wood = 0, racao = 0 }: Written): Sums => ({
  ...inv,
  ...named(seeds, 'sem_'),
  madeira: wood,
  racao,
});

/** What a player carries, and how far his mission and the port's order are. */
function carriedBy(b: Written): Sums {
  const { m, f = [] } = b.missao ?? {};
  const [order = [0]] = b.porto?.ped.l ?? [];
  const mission = m ? 1 + 10 * m.step + (m.flags.pago ? 5 : 0) : 0;
  return { ...goodsOf(b), missions: f.length, mission, order: order.at(-1) };
}

function sumsOf(farm: Written): Sums {
  const { coins, market, chest = {}, bags = {}, tiles, sites, buildings, profile } = farm;
  const sums: Sums = { coins, orders: market.done, ...carriedBy(farm) };
  const add = (things: Sums) => {
    for (const [k, n] of Object.entries(things)) sums[k] = (sums[k] ?? 0) + n;
  };
  for (const id of Object.keys(bags)) add(named(carriedBy(bags[id]), `${id}:`));
  add(named(goodsOf(chest), 'chest:'));
  for (const [, , , crop] of tiles) if (crop) add({ [`bed:${crop}`]: 1 });
  // a site becomes its building by itself
  for (const [, type] of [...sites, ...buildings]) add({ [`built:${type}`]: 1 });
  for (const [, , , , , got] of sites) add(named(got, 'in works:'));
  for (const [, type] of buildings) add(named(BUILDS[type]?.cost, 'in works:'));
  for (const key of profile.lojaTok ?? []) add({ [`key:${key}`]: 1 });
  for (const id of profile.ajudaIds ?? []) add({ [`key:help${id}`]: 1 });
  return sums;
}

/** What the farm's next state is told as; null: it stays here. */
let as: 'state' | 'opened' | null = 'state';
/** When the farm that was laid last had been saved, in ms since the epoch. */
let from = 0;

serializeGame.after((farm) => {
  if (as && netMode() !== 'guest') tell(as, { at: farm.savedAt, from, sums: sumsOf(farm) });
  as = 'state';
});

/** The farm as it is now, for this page alone. */
function written(): Written {
  as = null;
  return serializeGame();
}

applyState.wrap((inner) => (farm, keep) => {
  inner(farm, keep);
  from = (farm as Written)?.savedAt ?? 0;
  as = 'opened';
  if (!netMode()) serializeGame(); // what friends carry comes right after, and is saved with it
});

// --- the store ---

const handIn = (product: string, token: string) =>
  setTimeout(() => page.lojaCompra(product, token), 300 * Math.random());

Object.assign(window, {
  TralvinaApp: {
    play: () => true,
    comprar(product: string) {
      const token = `${Date.now()}.${Math.random()}`.padEnd(30, '0');
      const { moedas: coins = 0, madeira = 0, itens } = LOJA_PROD[product] ?? {};
      const moves = { coins, madeira, ...itens, [`key:${purchaseKey(token)}`]: 1 };
      tell('paid', { token, product, moves });
      handIn(product, token);
    },
    pendentes() {
      for (const { product, token } of JSON.parse(tell('pending'))) handIn(product, token);
    },
    consumir: (token: string) => void tell('used', { token }),
  },
});
const PRODUCTS = ['moedas_1', 'moedas_2', 'kit_construtor', 'kit_guardiao'];

// --- the pieces ---

interface Step {
  wish: GuestAction;
  moves: Sums;
  /** what he holds */
  tool?: string;
  /** the game does it by itself if nobody else does */
  itself?: true;
}
const step = (wish: GuestAction, moves: Sums = {}, more: Partial<Step> = {}): Step => ({
  wish,
  moves,
  ...more,
});

function stock(b: Bag, k: string, n: number) {
  const crop = seedOf(k);
  if (k === 'madeira') b.wood = Math.max(b.wood, n);
  else if (crop) b.seeds[crop] = Math.max(b.seeds[crop], n);
  else b.inv[k] = Math.max(b.inv[k] ?? 0, n);
}

const FOOD = ['ovo', 'cenoura', 'milho', 'tomate'];

/** What lies in the player's own bag, so many times. */
type Mine = (things?: Sums, times?: number) => Sums;

/** Each is made ready for whoever carries that bag. */
const PIECES: Record<string, (b: Bag, mine: Mine, draw: () => number) => Step[]> = {
  market(b, mine, draw) {
    const k = pick(FOOD, draw);
    const n = pick([1, 2, 5], draw);
    stock(b, k, n);
    return [step({ a: 'selln', k, n }, { coins: n * sellPrice(k), ...mine({ [k]: -n }) })];
  },
  building(b, mine, draw) {
    const t = 'estabulo';
    const spot = findFreeSpot(t, player.pos);
    const { coins = 0, cost = {} } = BUILDS[t] ?? {};
    if (!spot) return [];
    for (const [k, n] of Object.entries(cost)) stock(b, k, n);
    const whole = draw() < 0.2;
    if (!whole) b.inv.pedra = 4; // it stays a site, and is given up
    const brought = whole ? cost : { ...cost, pedra: 4 };
    const bring = (n: number) => ({ ...mine(brought, -n), ...named(brought, 'in works:', n) });
    const id = written().nextId;
    const { x, z, rot: r } = spot;
    const begun = step({ a: 'place', t, x, z, r }, { coins: -coins, [`built:${t}`]: 1 });
    const stands = [begun, step({ a: 'spot', id: `obra:${id}` }, bring(1))];
    const off = step({ a: 'cancelsite', id }, { coins, [`built:${t}`]: -1, ...bring(-1) });
    return whole ? stands : [...stands, off];
  },
  board(b, mine) {
    fillOrders();
    const i = market.orders.findIndex((o) => o);
    const o = market.orders[i];
    if (!o) return [];
    stock(b, o.k, o.n);
    const gift = o.gift ? { [o.gift[0]]: o.gift[1] } : {};
    return [
      step({ a: 'order', i }, { coins: o.coins, orders: 1, ...mine({ [o.k]: -o.n, ...gift }) }),
    ];
  },
  port(b, mine, draw) {
    let q = pedNova(0, draw);
    while (q.t !== 'trazer') q = pedNova(0, draw);
    const { day } = game;
    const { i, k, n, R } = q;
    set(b.porto.ped, { day, livre: 0, list: [q] });
    stock(b, k, n);
    return [
      step({ a: 'pedAceita', i, day }, mine({ order: 1 })),
      step({ a: 'pedEntrega', i }, mine({ order: 1, [k]: -n })),
      step({ a: 'pedConcluir', i }, { coins: R.coins, ...mine({ order: -2 }) }, { itself: true }),
    ];
  },
  mission(b, mine, draw) {
    const id = pick(['rede', 'encomenda', 'capitao'], draw);
    set(b.missao, { m: null, f: ['bosque', ...CAMP.slice(0, CAMP.indexOf(id))] });
    const { steps = [], reward } = offerOf(id) ?? {};
    const all = steps.flatMap(({ items = {}, give }, n) => {
      for (const [k, many] of Object.entries(items)) if (k !== 'pregos') stock(b, k, many);
      const last = n === steps.length - 1;
      const prize = last && {
        coins: reward?.coins ?? 0,
        ...mine({ ...reward?.items, missions: 1, mission: -6 - 10 * n }),
      };
      const which = { id, step: n };
      return [
        step({ a: 'campEntrega', ...which }, { ...mine(items, -1), ...mine({ mission: 5 }) }),
        step(
          { a: 'campPasso', ...which },
          { ...mine({ ...give, mission: 5 }), ...prize },
          { itself: true },
        ),
      ];
    });
    return [step({ a: 'campInicia', id }, mine({ mission: 1 })), ...all];
  },
  beds(b, mine, draw) {
    const tile = pick(
      [...tiles.values()].filter(({ soil }) => soil),
      draw,
    );
    const crops = cropKeys().filter((k) => inSeason(k));
    const [ripe, next] = [pick(crops, draw), pick(crops, draw)];
    tile.fert = false;
    plant(tile, ripe, 1e4);
    stock(b, `sem_${next}`, 1);
    const wish = { a: 'tile', i: tile.i, j: tile.j };
    const reaped = { ...mine({ [ripe]: 1 }), [`bed:${ripe}`]: -1 };
    const sown = { ...mine({ [`sem_${next}`]: -1 }), [`bed:${next}`]: 1 };
    return [step(wish, reaped, { tool: 'regador' }), step(wish, sown, { tool: `sem_${next}` })];
  },
  chest(b, mine, draw) {
    const k = pick([...FOOD, 'madeira'], draw);
    stock(b, k, 7);
    const into = (n: number) => ({ ...mine({ [k]: -n }), [`chest:${k}`]: n });
    return [
      step({ a: 'chest', dir: 'put', k, n: 7 }, into(7)),
      step({ a: 'chest', dir: 'take', k, n: 5 }, into(-5)),
    ];
  },
  // what comes of these is owed to the player from the moment at which it is paid, or done
  shop: (_b, _mine, draw) => [step({ a: 'pay', product: pick(PRODUCTS, draw) })],
  help: () => [step({ a: 'fetch help' })],
};

/** Gifts that have come; no other window opens by itself. */
const gifts = CALLERS.loja;
for (const name of Object.keys(CALLERS)) Reflect.deleteProperty(CALLERS, name);
lojaFesta.replace(() => {});
if (stage.renderer) stage.renderer.render = () => {}; // nobody looks at the picture
setInterval(() => {
  if (game.state !== 'menu') game.t = 150; // it stays morning
}, 1000);

const kills = {
  isGuest: () => netMode() === 'guest' && game.state === 'playing',
  sums: () => sumsOf(written()),
  /** What the player of this page carries. */
  mine: () => carriedBy(writeBag(bag)),

  /** Makes a piece ready, for the player of this page or for a friend. */
  begin([name, friend, seed]: [string, number, number]) {
    const b = friend ? coopBagOf(friend) : bag;
    const mine: Mine = (things, times) => named(things, friend ? `${friend}:` : '', times);
    const steps = PIECES[name]?.(b, mine, mulberry32(seed));
    if (friend) sendBag(friend);
    tell('piece', { name, friend, steps, sums: kills.sums() });
  },

  /** Does one step of it, as its player. */
  act({ wish, tool }: Step) {
    if (tool) player.tool = tool;
    if (wish.a === 'pay') {
      lojaComprar(`${wish.product}`); // asks whether he is sure
      lojaComprar(`${wish.product}`);
    } else if (wish.a === 'fetch help') void ajudaBusca(true);
    else runGuestRequest(wish);
  },

  /** What comes after a while comes now. */
  hurry() {
    if (game.state === 'panel') closeAllPanels();
    LOJA.pendAt = Number.NEGATIVE_INFINITY;
    retryDeliveries();
    void ajudaBusca(true);
    if (gifts?.due(99)) gifts.open();
  },
};
Object.assign(window, { kills });

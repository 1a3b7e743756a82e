// Runs in the page that `tools/crash-test.mjs` opens. Reports each state of the farm to that tool before the page can
// save the state. Also plays actions, each with a list of the goods and coins that it should change.
import { game } from '../src/engine/core/game';
import { mulberry32, pick } from '../src/engine/core/random';
import { setFields } from '../src/engine/core/set';
import { stage } from '../src/engine/core/stage';
import { cropKeys, cropOfSeeds } from '../src/engine/world/crop-kinds';
import { type Bag, bag, writeBag } from '../src/farm/bag';
import { plant, tiles } from '../src/farm/beds';
import { findFreeSpot } from '../src/farm/building/placement-rules';
import { BUILDS } from '../src/farm/catalogue';
import { type GuestRequest, multiplayerRole, runGuestRequest } from '../src/farm/deed';
import { closeAllPanels } from '../src/farm/page';
import { player } from '../src/farm/player';
import { applyState, serializeGame } from '../src/farm/saved';
import { inSeason } from '../src/farm/seasons';
import { lojaComprar, lojaFesta, retryDeliveries, shopState } from '../src/live/shop/buying';
import { LOJA_PROD, purchaseDeliveryKey } from '../src/live/shop/products';
import { AUTO_OPENING_WINDOWS } from '../src/live/windows';
import { CAMP, findStepMission } from '../src/missions/chain/chain';
import { pedNova } from '../src/missions/orders/draw';
import { coopBagOf, sendBag } from '../src/online/coop/bags';
import { fillOrders, market } from '../src/production/market/orders';
import { sellPrice } from '../src/shell/market/trade';
import { ajudaBusca } from '../src/social/help/delivery';

const page = window as unknown as {
  /** address at which `crash-test.mjs` receives reports */
  testServerUrl: string;
  /** the game's function that receives a purchase from the store */
  lojaCompra(product: string, token: string): void;
};

/** Sends a report to the tool and returns its response. Blocks the page until then, so that nothing is saved before. */
function reportToTest(messageType: string, content: object = {}): string {
  const request = new XMLHttpRequest();
  request.open('POST', `${page.testServerUrl}/${messageType}`, false);
  request.send(JSON.stringify(content));
  return request.responseText;
}

// --- amounts on a farm ---

/** Amounts by item. Items that a guest carries begin with the guest's id ("12:"), those in the chest with "chest:". */
type ItemAmounts = Record<string, number>;

// biome-ignore lint/suspicious/noExplicitAny: a saved farm, whose sections are typed by their own modules
type SavedFarm = any;

/** Adds a prefix to the items' names and multiplies their amounts. */
const prefixAndMultiply = (items: ItemAmounts = {}, prefix = '', factor = 1): ItemAmounts =>
  Object.fromEntries(Object.entries(items).map(([item, count]) => [prefix + item, factor * count]));

const goodsOf = ({ inv, seeds, wood = 0, racao = 0 }: SavedFarm): ItemAmounts => ({
  ...inv,
  ...prefixAndMultiply(seeds, 'sem_'),
  madeira: wood,
  racao,
});

/** Returns the goods in a player's saved bag, and the progress of that player's mission and order in the port. */
function amountsInBag(savedBag: SavedFarm): ItemAmounts {
  const { m: currentMission, f: finishedMissions = [] } = savedBag.missao ?? {};
  const [order = [0]] = savedBag.porto?.ped.l ?? [];
  const missionProgress = currentMission
    ? 1 + 10 * currentMission.step + (currentMission.flags.pago ? 5 : 0)
    : 0;
  return {
    ...goodsOf(savedBag),
    finishedMissions: finishedMissions.length,
    missionProgress,
    order: order.at(-1),
  };
}

/** Returns the amounts of everything on a saved farm. */
function amountsOnFarm(farm: SavedFarm): ItemAmounts {
  const { coins, market, chest = {}, bags = {}, tiles, sites, buildings, profile } = farm;
  const amounts: ItemAmounts = { coins, orders: market.done, ...amountsInBag(farm) };
  const addToAmounts = (items: ItemAmounts) => {
    for (const [item, count] of Object.entries(items)) amounts[item] = (amounts[item] ?? 0) + count;
  };
  for (const id of Object.keys(bags))
    addToAmounts(prefixAndMultiply(amountsInBag(bags[id]), `${id}:`));
  addToAmounts(prefixAndMultiply(goodsOf(chest), 'chest:'));
  for (const [, , , crop] of tiles) if (crop) addToAmounts({ [`bed:${crop}`]: 1 });
  // a construction site counts like its building, because the game completes it automatically
  for (const [, type] of [...sites, ...buildings]) addToAmounts({ [`built:${type}`]: 1 });
  for (const [, , , , , broughtMaterials] of sites)
    addToAmounts(prefixAndMultiply(broughtMaterials, 'in works:'));
  for (const [, type] of buildings)
    addToAmounts(prefixAndMultiply(BUILDS[type]?.cost, 'in works:'));
  for (const key of profile.lojaTok ?? []) addToAmounts({ [`key:${key}`]: 1 });
  for (const id of profile.ajudaIds ?? []) addToAmounts({ [`key:help${id}`]: 1 });
  return amounts;
}

/** Type of the report that is sent when `serializeGame` runs next; null to send none. */
let nextReportType: 'state' | 'opened' | null = 'state';
/** Time of the save that was loaded last, in ms since the epoch. */
let loadedFarmSavedAt = 0;

serializeGame.after((farm) => {
  if (nextReportType && multiplayerRole() !== 'guest')
    reportToTest(nextReportType, {
      at: farm.savedAt,
      from: loadedFarmSavedAt,
      amounts: amountsOnFarm(farm),
    });
  nextReportType = 'state';
});

/** Returns the present farm as it would be saved, without reporting it. */
function serializeForTest(): SavedFarm {
  nextReportType = null;
  return serializeGame();
}

applyState.wrap((inner) => (farm, keptPlayerData) => {
  inner(farm, keptPlayerData);
  loadedFarmSavedAt = (farm as SavedFarm)?.savedAt ?? 0;
  nextReportType = 'opened';
  // reports the loaded farm now. A shared farm is reported when it is next saved, because the guests' backpacks load
  // later.
  if (!multiplayerRole()) serializeGame();
});

// --- an imitation of the app store ---

const reportPurchase = (product: string, token: string) =>
  setTimeout(() => page.lojaCompra(product, token), 300 * Math.random());

Object.assign(window, {
  TralvinaApp: {
    play: () => true,
    comprar(product: string) {
      const token = `${Date.now()}.${Math.random()}`.padEnd(30, '0');
      const { coins = 0, wood = 0, items } = LOJA_PROD[product] ?? {};
      const changes = { coins, madeira: wood, ...items, [`key:${purchaseDeliveryKey(token)}`]: 1 };
      reportToTest('paid', { token, product, changes });
      reportPurchase(product, token);
    },
    pendentes() {
      for (const { product, token } of JSON.parse(reportToTest('pending')))
        reportPurchase(product, token);
    },
    consumir: (token: string) => void reportToTest('used', { token }),
  },
});
const PRODUCTS = ['moedas_1', 'moedas_2', 'kit_construtor', 'kit_guardiao'];

// --- actions ---

interface ActionStep {
  /** what the player does */
  request: GuestRequest;
  /** how the step changes the amounts of goods and coins */
  changes: ItemAmounts;
  /** the tool that the player holds */
  tool?: string;
  /** true if the game also does this step by itself, without the player */
  isAutomatic?: true;
}
const createStep = (
  request: GuestRequest,
  changes: ItemAmounts = {},
  options: Partial<ActionStep> = {},
): ActionStep => ({
  request,
  changes,
  ...options,
});

/** Fills a bag up until it has at least `count` of an item. */
function ensureItems(targetBag: Bag, item: string, count: number) {
  const crop = cropOfSeeds(item);
  if (item === 'madeira') targetBag.wood = Math.max(targetBag.wood, count);
  else if (crop) targetBag.seeds[crop] = Math.max(targetBag.seeds[crop], count);
  else targetBag.inv[item] = Math.max(targetBag.inv[item] ?? 0, count);
}

const FOOD = ['ovo', 'cenoura', 'milho', 'tomate'];

/** Returns how a step changes the bag of the player who plays it: these amounts, multiplied by `factor`. */
type GetBagChanges = (items?: ItemAmounts, factor?: number) => ItemAmounts;

/**
 * The actions, by name. Each function prepares the action, for example by putting goods into the player's `targetBag`,
 * and returns its steps.
 */
const ACTIONS: Record<
  string,
  (targetBag: Bag, getBagChanges: GetBagChanges, random: () => number) => ActionStep[]
> = {
  market(targetBag, getBagChanges, random) {
    const item = pick(FOOD, random);
    const count = pick([1, 2, 5], random);
    ensureItems(targetBag, item, count);
    return [
      createStep(
        { a: 'selln', k: item, n: count },
        { coins: count * sellPrice(item), ...getBagChanges({ [item]: -count }) },
      ),
    ];
  },
  building(targetBag, getBagChanges, random) {
    const buildingType = 'estabulo';
    const spot = findFreeSpot(buildingType, player.pos);
    const { coins = 0, cost = {} } = BUILDS[buildingType] ?? {};
    if (!spot) return [];
    for (const [item, count] of Object.entries(cost)) ensureItems(targetBag, item, count);
    const isCompleted = random() < 0.2;
    if (!isCompleted) targetBag.inv.pedra = 4; // too little, so that the site isn't completed, and is cancelled
    const broughtMaterials = isCompleted ? cost : { ...cost, pedra: 4 };
    const materialChanges = (count: number) => ({
      ...getBagChanges(broughtMaterials, -count),
      ...prefixAndMultiply(broughtMaterials, 'in works:', count),
    });
    const id = serializeForTest().nextId;
    const { x, z, quarterTurns: r } = spot;
    const startStep = createStep(
      { a: 'place', t: buildingType, x, z, r },
      { coins: -coins, [`built:${buildingType}`]: 1 },
    );
    const buildSteps = [startStep, createStep({ a: 'spot', id: `obra:${id}` }, materialChanges(1))];
    const cancelStep = createStep(
      { a: 'cancelsite', id },
      { coins, [`built:${buildingType}`]: -1, ...materialChanges(-1) },
    );
    return isCompleted ? buildSteps : [...buildSteps, cancelStep];
  },
  board(targetBag, getBagChanges) {
    fillOrders();
    const i = market.orders.findIndex((order) => order);
    const order = market.orders[i];
    if (!order) return [];
    ensureItems(targetBag, order.k, order.n);
    const gift = order.gift ? { [order.gift[0]]: order.gift[1] } : {};
    return [
      createStep(
        { a: 'order', i },
        { coins: order.coins, orders: 1, ...getBagChanges({ [order.k]: -order.n, ...gift }) },
      ),
    ];
  },
  port(targetBag, getBagChanges, random) {
    let order = pedNova(0, random);
    while (order.kind !== 'trazer') order = pedNova(0, random);
    const { day } = game;
    const { giverIndex: i, item, count, reward } = order;
    setFields(targetBag.porto.ped, { day, nextOrderDay: 0, list: [order] });
    ensureItems(targetBag, item, count);
    return [
      createStep({ a: 'pedAceita', i, day }, getBagChanges({ order: 1 })),
      createStep({ a: 'pedEntrega', i }, getBagChanges({ order: 1, [item]: -count })),
      createStep(
        { a: 'pedConcluir', i },
        { coins: reward.coins, ...getBagChanges({ order: -2 }) },
        { isAutomatic: true },
      ),
    ];
  },
  mission(targetBag, getBagChanges, random) {
    const id = pick(['rede', 'encomenda', 'capitao'], random);
    setFields(targetBag.missao, { m: null, f: ['bosque', ...CAMP.slice(0, CAMP.indexOf(id))] });
    const { steps = [], reward } = findStepMission(id) ?? {};
    const missionSteps = steps.flatMap(({ items = {}, give: givenItems }, stepIndex) => {
      for (const [item, requiredCount] of Object.entries(items))
        if (item !== 'pregos') ensureItems(targetBag, item, requiredCount);
      const isLastStep = stepIndex === steps.length - 1;
      const finalReward = isLastStep && {
        coins: reward?.coins ?? 0,
        ...getBagChanges({
          ...reward?.items,
          finishedMissions: 1,
          missionProgress: -6 - 10 * stepIndex,
        }),
      };
      const stepFields = { id, step: stepIndex };
      return [
        createStep(
          { a: 'campEntrega', ...stepFields },
          { ...getBagChanges(items, -1), ...getBagChanges({ missionProgress: 5 }) },
        ),
        createStep(
          { a: 'campPasso', ...stepFields },
          { ...getBagChanges({ ...givenItems, missionProgress: 5 }), ...finalReward },
          { isAutomatic: true },
        ),
      ];
    });
    return [
      createStep({ a: 'campInicia', id }, getBagChanges({ missionProgress: 1 })),
      ...missionSteps,
    ];
  },
  beds(targetBag, getBagChanges, random) {
    const tile = pick(
      [...tiles.values()].filter(({ isTilled }) => isTilled),
      random,
    );
    const seasonalCrops = cropKeys().filter((crop) => inSeason(crop));
    const [ripeCrop, nextCrop] = [pick(seasonalCrops, random), pick(seasonalCrops, random)];
    tile.isFertilised = false;
    plant(tile, ripeCrop, 1e4);
    ensureItems(targetBag, `sem_${nextCrop}`, 1);
    const request = { a: 'tile', i: tile.i, j: tile.j };
    const harvestChanges = { ...getBagChanges({ [ripeCrop]: 1 }), [`bed:${ripeCrop}`]: -1 };
    const sowingChanges = { ...getBagChanges({ [`sem_${nextCrop}`]: -1 }), [`bed:${nextCrop}`]: 1 };
    return [
      createStep(request, harvestChanges, { tool: 'regador' }),
      createStep(request, sowingChanges, { tool: `sem_${nextCrop}` }),
    ];
  },
  chest(targetBag, getBagChanges, random) {
    const item = pick([...FOOD, 'madeira'], random);
    ensureItems(targetBag, item, 7);
    const chestChanges = (count: number) => ({
      ...getBagChanges({ [item]: -count }),
      [`chest:${item}`]: count,
    });
    return [
      createStep({ a: 'chest', dir: 'put', k: item, n: 7 }, chestChanges(7)),
      createStep({ a: 'chest', dir: 'take', k: item, n: 5 }, chestChanges(-5)),
    ];
  },
  // no changes are listed for these two: purchases and friends' help arrive later, and `crash-test.mjs` checks them
  // separately
  shop: (_targetBag, _getBagChanges, random) => [
    createStep({ a: 'pay', product: pick(PRODUCTS, random) }),
  ],
  help: () => [createStep({ a: 'fetch help' })],
};

/** The window for gifts that have arrived. The test removes all windows that open automatically, and opens this one. */
const giftWindow = AUTO_OPENING_WINDOWS.loja;
for (const name of Object.keys(AUTO_OPENING_WINDOWS))
  Reflect.deleteProperty(AUTO_OPENING_WINDOWS, name);
lojaFesta.replace(() => {}); // no animation after purchases
if (stage.renderer) stage.renderer.render = () => {}; // drawing would take most of the time
setInterval(() => {
  if (game.state !== 'menu') game.timeOfDay = 150; // keeps it morning
}, 1000);

const crashTest = {
  isGuest: () => multiplayerRole() === 'guest' && game.state === 'playing',
  readAmounts: () => amountsOnFarm(serializeForTest()),
  /** Returns what this page's player carries. */
  readOwnGoods: () => amountsInBag(writeBag(bag)),

  /** Prepares an action for a guest, or for this page's player if `guestId` is 0, and reports its steps. */
  beginAction([name, guestId, seed]: [string, number, number]) {
    const targetBag = guestId ? coopBagOf(guestId) : bag;
    const getBagChanges: GetBagChanges = (items, factor) =>
      prefixAndMultiply(items, guestId ? `${guestId}:` : '', factor);
    const steps = ACTIONS[name]?.(targetBag, getBagChanges, mulberry32(seed));
    if (guestId) sendBag(guestId);
    reportToTest('action', { name, guestId, steps, amounts: crashTest.readAmounts() });
  },

  /** Runs one step of an action; `request.a` is the name of what the player does. */
  runStep({ request, tool }: ActionStep) {
    if (tool) player.tool = tool;
    if (request.a === 'pay') {
      lojaComprar(`${request.product}`); // the first call only asks for confirmation
      lojaComprar(`${request.product}`);
    } else if (request.a === 'fetch help') void ajudaBusca(true);
    else runGuestRequest(request);
  },

  /** Fetches purchases, gifts and friends' help now. The game itself would do it later. */
  fetchDeliveriesNow() {
    if (game.state === 'panel') closeAllPanels();
    shopState.lastRequestAt = Number.NEGATIVE_INFINITY;
    retryDeliveries();
    void ajudaBusca(true); // fetches friends' help
    if (giftWindow?.isDue(99)) giftWindow.open();
  },
};
Object.assign(window, { crashTest });

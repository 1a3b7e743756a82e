import { beforeEach, expect, test, vi } from 'vitest';
import { waitForPendingWork } from '../../../tests/pending-work';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { isMessageAreaFree } from '../../engine/page/messages';
import { bag } from '../../farm/bag';
import { closePanels, saveGame, toast } from '../../farm/page';
import { acct } from '../../online/account/state';
import { net } from '../../online/net';
import { closeConnection, netConnect } from '../../online/room/connection';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { profile, profileForGuests } from '../../shell/profile/profile';
import { currentFarm, setCurrentFarm, storeFarm } from '../../shell/save-file';
import { visita } from '../../social/visit/state';
import { AUTO_OPENING_WINDOWS } from '../windows';
import { buyConfirmation, lojaComprar, shopState } from './buying';
import { lojaBonus, lojaChips } from './contents';
import { LOJA_PROD } from './products';
import './shop';

// Simulates the native app and the server. Tests can let their requests fail.

/** The functions that the native app calls on the page. */
const pageFunctions = window as unknown as Record<string, (...given: unknown[]) => void>;
/** purchases that were paid but not consumed: the store reports them whenever the game asks */
let paidPurchases: [product: string, token: string][] = [];
/** Status codes with which the server answers when it checks a purchase, stores the farm, and records a delivery. */
const statusCodes = { check: 200, upload: 200, report: 200 };
const reportedTokens = new Set<string>();
let waitingGifts: object[] = [];
/** Revision of the farm on the server; null if it has none. */
let serverRevision: string | null = null;
const toasts: string[] = [];
let canSaveFarm = true;
let purchaseCount = 0;
let clock = 1000;

vi.stubGlobal('TralvinaApp', {
  play: () => true,
  comprar(product: string) {
    paidPurchases.push([product, `${++purchaseCount}`.padStart(40, 'token')]);
    pageFunctions.lojaCompra?.(...(paidPurchases.at(-1) ?? []));
  },
  pendentes: () => paidPurchases.map((purchase) => pageFunctions.lojaCompra?.(...purchase)),
  consumir: (token: string) => {
    paidPurchases = paidPurchases.filter(([, purchaseToken]) => purchaseToken !== token);
  },
});
vi.stubGlobal('fetch', async (url: string, { body }: RequestInit) => {
  const { token = '', id } = JSON.parse(`${body ?? '{}'}`);
  const path = url.slice(url.indexOf('/api') + 4);
  const respond = (statusCode: number, data = {}) => {
    if (!statusCode) throw new Error('offline');
    return new Response(JSON.stringify(data), { status: statusCode });
  };
  if (path === '/save/solo')
    return respond(serverRevision ? 409 : statusCodes.upload, { rev: 'a' });
  if (path === '/compra')
    return respond(statusCodes.check, { entregue: reportedTokens.has(token) });
  if (path === '/compra/entregue' && statusCodes.report === 200) reportedTokens.add(token);
  if (path === '/presentes/entregue')
    waitingGifts = waitingGifts.filter((gift) => !('id' in gift && gift.id === id));
  return respond(path === '/compra/entregue' ? statusCodes.report : 200, {
    presentes: waitingGifts,
    rev: serverRevision,
  });
});
vi.spyOn(performance, 'now').mockImplementation(() => clock * 1000);
setCurrentFarm('trv-save-3-5');
saveGame.replace(() => {
  const farm = { coins: game.coins, profile: { ...profile } };
  return canSaveFarm && (!!net.role || storeFarm(currentFarm.key, farm) === 'kept');
});
toast.replace((text) => void toasts.push(text));

const buyProduct = async (id: string) => {
  lojaComprar(id);
  lojaComprar(id);
  await waitForPendingWork();
};
/** Lets the game run for half a minute, in which it asks the store again. */
async function playHalfMinute() {
  for (let i = 0; i < 5; i++) {
    clock += 7;
    FRAME_STEPS.loja?.(1);
    await waitForPendingWork();
  }
}

beforeEach(() => {
  setFields(acct, { token: 'x', user: { id: 5, nick: 'Ana' } });
  setFields(profile, { loja: undefined, lojaTok: undefined });
  setFields(game, { state: 'playing', coins: 0 });
  setFields(statusCodes, { check: 200, upload: 200, report: 200 });
  setFields(shopState, { productInPayment: '', hasWaitingPurchases: false });
  for (const key of ['trv-loja-tok', 'trv-veio']) localStorage.removeItem(key); // deliveries of earlier tests
  [paidPurchases, canSaveFarm, toasts.length] = [[], true, 0];
});

test.each([
  ['without problems', () => {}, () => {}],
  ['the server can’t be reached', () => (statusCodes.check = 0), () => (statusCodes.check = 200)],
  [
    'the server can’t check the purchase',
    () => (statusCodes.check = 503),
    () => (statusCodes.check = 200),
  ],
  [
    'the report of the delivery is lost',
    () => (statusCodes.report = 0),
    () => (statusCodes.report = 200),
  ],
  ['the device’s storage is full', () => (canSaveFarm = false), () => (canSaveFarm = true)],
  ['the player is visiting another farm', () => (visita.on = true), () => (visita.on = false)],
])('a purchase is given once and finally consumed: %s', async (_, causeProblem, solveProblem) => {
  causeProblem();
  await buyProduct('moedas_1');
  await playHalfMinute();
  expect(toasts.length).toBeLessThan(2); // the player is told only once that the goods come later
  solveProblem();
  await playHalfMinute();
  await playHalfMinute();
  expect([game.coins, paidPurchases, shopState.productInPayment]).toEqual([1000, [], '']);
});

test('other players can’t see what was bought', async () => {
  await buyProduct('pacote_inicio');
  expect(Object.keys(profile.loja ?? {})).toEqual(['pacote_inicio']);
  expect(JSON.stringify(profileForGuests())).not.toMatch(/loja|token/);
});

test('goods that were saved before the page closed are not given again on another farm', async () => {
  statusCodes.report = 500;
  await buyProduct('moedas_1');
  setFields(profile, { lojaTok: undefined });
  game.coins = 0;
  statusCodes.report = 200;
  statusCodes.upload = 500; // the other farm needn't be uploaded either
  shopState.hasWaitingPurchases = true;
  await playHalfMinute();
  expect([game.coins, paidPurchases]).toEqual([0, []]);
});

/** Opens the player's farm for friends. Returns functions that send messages from the server to the page. */
async function hostFarm() {
  let connection = {} as FakeSocket;
  class FakeSocket {
    static readonly OPEN = 1;
    readyState = 1;
    sent = { n: 0 };
    onmessage = (_event: { data: string }) => {};
    constructor() {
      connection = this;
    }
    send(text: string) {
      this.sent = JSON.parse(text);
    }
    close() {}
  }
  vi.stubGlobal('WebSocket', FakeSocket);
  const sendToPage = (frame: object) => connection.onmessage({ data: JSON.stringify(frame) });
  const connecting = netConnect();
  sendToPage({ t: 'authed', user: acct.user });
  await connecting;
  setFields(net, { role: 'host', room: { ownerId: 5 } as typeof net.room });
  return { sendToPage, confirmSave: () => sendToPage({ t: 'saved', n: connection.sent.n }) };
}

test('a purchase is not consumed while the farm is saved only on this device', async () => {
  statusCodes.upload = 409;
  await buyProduct('moedas_1');
  expect([game.coins, paidPurchases.length]).toEqual([1000, 1]);
  setFields(profile, { lojaTok: undefined });
  setFields(game, { coins: 0 });
  const { confirmSave } = await hostFarm();
  await playHalfMinute();
  confirmSave();
  await waitForPendingWork();
  expect([game.coins, paidPurchases.length]).toEqual([0, 1]); // the coins are on the single-player farm
  closeConnection();
  setFields(net, { role: null, room: null });
  setCurrentFarm('trv-save-3-5.2'); // the player continues the farm from the server
  statusCodes.upload = 200;
  await playHalfMinute();
  expect([game.coins, paidPurchases]).toEqual([1000, []]);
});

test('a purchase is consumed once the server has the farm, even if the device’s storage is full', async () => {
  const storageMock = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  await buyProduct('moedas_1');
  await vi.waitFor(() => expect([game.coins, paidPurchases]).toEqual([1000, []]));
  storageMock.mockRestore();
});

test('a purchase on a shared farm is consumed once the server has saved the farm', async () => {
  const { sendToPage, confirmSave } = await hostFarm();
  await buyProduct('moedas_1');
  sendToPage({ t: 'pong' }); // this doesn't confirm that the farm was saved
  await waitForPendingWork();
  expect([game.coins, paidPurchases.length]).toEqual([1000, 1]);
  confirmSave();
  await waitForPendingWork();
  expect(paidPurchases).toEqual([]);
  closeConnection();
  setFields(net, { role: null, room: null });
});

test('the first tap asks, the second one buys, and some products can be bought only once', async () => {
  lojaComprar('pacote_inicio');
  expect([buyConfirmation.isPending('pacote_inicio'), paidPurchases.length]).toEqual([true, 0]);
  const { feed: feedBefore, wood: woodBefore } = { feed: bag.racao, wood: bag.wood };
  lojaComprar('pacote_inicio');
  await waitForPendingWork();
  expect([game.coins, bag.racao - feedBefore, bag.wood - woodBefore]).toEqual([1500, 30, 100]);
  await buyProduct('pacote_inicio');
  net.role = 'host'; // host of a farm whose owner is away
  await buyProduct('moedas_1');
  net.role = null;
  expect([game.coins, toasts.at(-1)]).toEqual([1500, expect.stringContaining('Só o dono')]);
  acct.user = null;
  lojaComprar('moedas_1');
  expect(toasts.at(-1)).toContain('Entre na sua conta');
});

test('a gift comes once, and its message stays open until the player has read it', async () => {
  waitingGifts = [
    { id: 7, produto: 'moedas_1', motivo: `Obrigado\n ${'a'.repeat(500)}` },
    { id: 8, produto: 'from a later version' },
  ];
  for (const isNewerElsewhere of [true, false]) {
    serverRevision = isNewerElsewhere ? 'sent by another device' : null;
    clock += 100;
    await playHalfMinute();
    expect(AUTO_OPENING_WINDOWS.loja?.isDue(9)).toBe(!isNewerElsewhere);
  }
  AUTO_OPENING_WINDOWS.loja?.open();
  await waitForPendingWork();
  const giftMessage = () =>
    document.querySelector('#ljFesta:not([hidden]) blockquote')?.textContent;
  expect([game.coins, game.state, giftMessage()?.includes('Obrigado aaa')]).toEqual([
    1000,
    'panel',
    true,
  ]);
  closePanels();
  expect(giftMessage()).toBeTruthy(); // this tap was meant for the game
  clock += 1;
  closePanels();
  expect([giftMessage(), game.state, waitingGifts.length]).toEqual([undefined, 'playing', 1]);
});

test('the celebration of a purchase is shown over the farm, and no other window opens meanwhile', async () => {
  HUD_BUTTONS.find(({ id }) => id === 'lojaBtn')?.onPress();
  expect(game.state).toBe('panel');
  await buyProduct('moedas_1');
  expect([game.state, isMessageAreaFree('screen')]).toEqual(['playing', false]);
  document.getElementById('ljOk')?.click();
  expect(isMessageAreaFree('screen')).toBe(true);
});

test('the cards show the bonus and the contents of products', () => {
  expect(Object.values(LOJA_PROD).map(lojaBonus).filter(Boolean)).toEqual([12, 20, 33]);
  const chipTexts = (id: string) =>
    lojaChips(LOJA_PROD[id] as never).map(({ amountText, name }) => `${amountText} ${name}`);
  expect(chipTexts('kit_plantador')).toEqual(['120 sementes']);
  expect(chipTexts('kit_pescador')).toEqual(['1 vara', '20 lambaris', '10 tilápias', '6 traíras']);
});

test.each([
  ['another account', { id: 6, nick: 'Beto' }],
  ['nobody', null],
])(
  'paid goods wait for their buyer if %s is signed in when the server answers',
  async (token, user) => {
    const { coins: coinsBefore } = game;
    paidPurchases = [['moedas_1', token]];
    game.state = 'menu';
    pageFunctions.lojaCompra?.('moedas_1', token);
    setFields(acct, { user });
    game.state = 'playing';
    await waitForPendingWork();
    expect([game.coins, paidPurchases.length]).toEqual([coinsBefore, 1]);
    acct.user = { id: 5, nick: 'Ana' };
    pageFunctions.lojaCompra?.('moedas_1', token);
    await waitForPendingWork();
    expect([game.coins, paidPurchases.length]).toEqual([coinsBefore + 1000, 0]);
  },
);

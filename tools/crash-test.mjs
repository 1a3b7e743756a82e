// Tests that crashes lose nothing. Plays the built page with its real server, kills the browser or the server at a
// random moment, reopens the game and compares: goods and coins must be neither lost nor doubled, and an unfinished
// action must go on. A killed browser may lose its last minute, but only as a whole: the farm must be an earlier state,
// and not older than what had been uploaded. It isn't part of `npm test`, because each kill takes some twenty seconds.
//
//   node tools/crash-test.mjs [account|nobody|friends] [KILLS] [SEED] [ACTION]
//
// The player has an account (`account`), has none (`nobody`), or shares the farm with a guest (`friends`).
import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { chromium } from 'playwright-core';
import { build } from 'vite';
import { startServer } from './game-server.mjs';
import { browserArgs, findOrInstallBrowser, root } from './setup.mjs';

const [accountMode = 'account', killCount = '20', seed = `${Date.now() % 1e6}`, onlyAction] =
  process.argv.slice(2);

/** Names of the actions that are played. Those that occur twice in this list are played more often. */
const ACTIONS = ['market', 'building', 'board', 'port', 'mission', 'beds', 'opening'];
/** What may be killed during an action: a player's browser, the server, or host and server. */
const VICTIMS = ['host', 'host', 'server', 'both'];
if (accountMode !== 'nobody') ACTIONS.push('shop', 'shop');
if (accountMode === 'account') ACTIONS.push('help', 'help');
if (accountMode === 'friends') {
  ACTIONS.push('chest', 'chest');
  VICTIMS.push('guest');
}
/** Number of kills after which the test begins a new farm. */
const KILLS_PER_FARM = onlyAction ? 10 : 25; // a farm remembers only 40 purchases, and must not get more
/** Maximum time in ms to wait for something. Pages are slow if many of them run at once. */
const WAIT_TIMEOUT = 25_000;
/** Seconds of play that a killed browser may lose: it writes what the game has saved to the disk only once a minute. */
const MAX_LOST_SECONDS = 80;

let randomState = 1 + Number(seed);
const random = () => {
  randomState = (48271 * randomState) % 2147483647;
  return randomState / 2147483647;
};
const pickRandom = (list) => list[Math.floor(random() * list.length)];
const wait = (ms) => new Promise((done) => setTimeout(done, ms));

/** True after the browser or the server was killed. All calls of `waitUntil` then throw an error. */
let wasKilled = false;

/** Calls `check` repeatedly until its result is truthy, and returns that result. Returns false after `ms`. */
async function waitUntil(check, ms = WAIT_TIMEOUT, interval = 50) {
  for (const end = Date.now() + ms; Date.now() < end; await wait(interval)) {
    if (wasKilled) throw new Error('The browser or the server was killed.');
    const found = await check();
    if (found) return found;
  }
  return false;
}

// --- the expected state of the farm ---

/**
 * What the player has to receive: purchases, gifts from the game's operator, and friends' help. The keys are those in
 * the farm's data. Each delivery has these fields:
 * - `changes`: the goods that the player gets
 * - `isConfirmed`: whether the server has marked them as delivered
 * - `gameMode`: on which farm they have arrived, the single-player or the shared one
 * - `table` and `id`: the server's row, for gifts and help
 */
const deliveries = new Map();
/**
 * What the test knows about the single-player farm and the shared one: the current action on each, and all states that
 * may have been saved.
 */
const farmRecords = {};
/** The entry of `farmRecords` for the farm that is open. */
let currentFarmRecord;
/** The last loaded farm: when it was saved, and the amounts of its goods. */
let loadedFarm;
/** Seconds of play that were lost when the farm was last opened after a kill. */
let lostSeconds = 0;
const problems = [];
const reportProblem = (problem) => void problems.push(problem);

const addAmounts = (amounts, changes, sign = 1) => {
  const total = { ...amounts };
  for (const [item, change] of Object.entries(changes))
    total[item] = (total[item] ?? 0) + sign * change;
  return Object.fromEntries(Object.entries(total).filter(([, change]) => change));
};
/** Subtracts from a farm's amounts the deliveries that have arrived: their keys, and the goods that they brought. */
const withoutDeliveries = (amounts) =>
  [...deliveries].reduce(
    (remainingAmounts, [item, { changes }]) =>
      addAmounts(remainingAmounts, amounts[item] ? changes : {}, -1),
    amounts,
  );
/** Returns how amounts have changed, such as "coins -30, ovo +2"; empty if they haven't. */
const describeDifference = (amounts, earlierAmounts) =>
  Object.entries(addAmounts(amounts, earlierAmounts, -1))
    .map(([item, change]) => `${item} ${change > 0 ? '+' : ''}${change}`)
    .join(', ');
/** Returns how many steps of an action are done if the farm has these amounts; -1 if they don't fit any step. */
const countDoneSteps = ({ expectedAmounts }, amounts) =>
  expectedAmounts.findLastIndex((expected) => !describeDifference(amounts, expected));

/** Handles the requests of the page (`crash-test-page.ts`) and, as the app store, those of the game server. */
const REQUEST_HANDLERS = {
  action({ name, guestId, steps = [], amounts }) {
    const expectedAmounts = [withoutDeliveries(amounts)];
    for (const { changes } of steps)
      expectedAmounts.push(addAmounts(expectedAmounts.at(-1), changes));
    currentFarmRecord.action = { name, guestId, steps, expectedAmounts };
  },
  state({ at, amounts }) {
    const { action, savedStates } = currentFarmRecord;
    const step = countDoneSteps(action, withoutDeliveries(amounts));
    if (step < 0)
      reportProblem(
        `saved a half-finished action: ${describeDifference(withoutDeliveries(amounts), action.expectedAmounts[0])}`,
      );
    savedStates.push({ at, action, step, reportedAt: Date.now() });
  },
  opened({ from, amounts }) {
    const { savedStates } = currentFarmRecord;
    loadedFarm = { from, amounts };
    const loadedState = savedStates.findLast(({ at }) => at === from);
    if (!loadedState) {
      if (savedStates.length)
        reportProblem(`opened a farm that was never saved (savedAt: ${from})`);
      currentFarmRecord.action = {
        name: 'opening',
        steps: [],
        expectedAmounts: [withoutDeliveries(amounts)],
      };
      savedStates.push({
        at: from,
        action: currentFarmRecord.action,
        step: 0,
        reportedAt: Date.now(),
      });
      return;
    }
    currentFarmRecord.action = loadedState.action;
    const lostStates = savedStates.splice(savedStates.indexOf(loadedState) + 1);
    lostSeconds = lostStates.length
      ? (lostStates.at(-1).reportedAt - lostStates[0].reportedAt) / 1000
      : 0;
    if (lostSeconds > MAX_LOST_SECONDS)
      reportProblem(`lost the last ${lostSeconds.toFixed()} s of play`);
    const unexpectedChange =
      loadedState.step < 0
        ? ''
        : describeDifference(
            withoutDeliveries(amounts),
            loadedState.action.expectedAmounts[loadedState.step],
          );
    if (unexpectedChange)
      reportProblem(`the opened farm differs from the saved one: ${unexpectedChange}`);
  },
  paid({ token, product, changes }) {
    const key = Object.keys(changes).find((item) => item.startsWith('key:'));
    deliveries.set(key, { changes, token, product });
  },
  pending: () => [...deliveries.values()].filter(({ token, isConfirmed }) => token && !isConfirmed),
  used({ token }) {
    for (const delivery of deliveries.values()) delivery.isConfirmed ||= delivery.token === token;
  },
  check: ({ token }) => ({
    pago: [...deliveries.values()].some((delivery) => delivery.token === token),
  }),
};
const testServer = createServer(async (request, response) => {
  let text = '';
  for await (const chunk of request) text += chunk;
  const handlerResult = REQUEST_HANDLERS[request.url.slice(1)]?.(JSON.parse(text)) ?? {};
  response.writeHead(200, {
    'access-control-allow-origin': '*',
    'content-type': 'application/json',
  });
  response.end(JSON.stringify(handlerResult));
});
await new Promise((done) => testServer.listen(0, '127.0.0.1', done));
const testServerUrl = `http://127.0.0.1:${testServer.address().port}`;

// --- the game's server ---

const folder = mkdtempSync(join(tmpdir(), 'tralvina-crash-test-'));
const databaseFile = join(folder, 'data.sqlite');
const outDir = join(folder, 'page');

let server;
const startGameServer = async () => {
  server = await startServer({
    TRALVINA_DATA: databaseFile,
    TRALVINA_PAGE: outDir,
    TRALVINA_PORT: server?.port ?? 0,
    TRALVINA_STORE: `${testServerUrl}/check`,
  });
};
const gameUrl = (path = '') => `http://127.0.0.1:${server.port}/${path}`;
async function requestServer(method, path, token, body) {
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` };
  const text = body && JSON.stringify(body);
  const response = await fetch(gameUrl(`api${path}`), { method, headers, body: text });
  if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`);
  return response.status === 204 ? {} : response.json();
}
function queryRow(sql, ...parameters) {
  const database = new Database(databaseFile);
  try {
    return database.prepare(sql).get(...parameters);
  } finally {
    database.close();
  }
}

// --- a browser that can be killed ---

const browserPids = new Set();
process.on('exit', () => {
  for (const pid of browserPids) process.kill(-pid, 'SIGKILL');
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => process.exit(130));

/** Makes WebGL draw nothing, because drawing without a graphics card would take most of the time. */
function skipDrawing() {
  const { prototype } = WebGL2RenderingContext;
  const drawingFunctionPattern =
    /^(draw(?!ing)|clear|tex|buffer|generate|blit|read|compile|link|use)/;
  for (const name of Object.getOwnPropertyNames(prototype)) {
    if (drawingFunctionPattern.test(name)) prototype[name] = () => {};
  }
  const listLengthParameters = [prototype.ACTIVE_UNIFORMS, prototype.ACTIVE_ATTRIBUTES];
  prototype.getShaderParameter = () => true;
  prototype.getProgramParameter = (_, parameter) =>
    listLengthParameters.includes(parameter) ? 0 : true;
}
const EXTRA_BROWSER_ARGS = `--headless=new --disable-gpu-compositing --disable-gpu-rasterization
  --hide-crash-restore-bubble --window-size=640,360 --remote-debugging-port=0 about:blank`;

/** Opens a player's browser, with the storage that the previous one has left on the disk. */
async function openBrowser(player) {
  const portFile = join(player.profile, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const args = [
    ...browserArgs,
    `--user-data-dir=${player.profile}`,
    ...EXTRA_BROWSER_ARGS.split(/\s+/),
  ];
  if (process.getuid?.() === 0) args.unshift('--no-sandbox'); // required for root
  // in a process group of its own, which can be killed as a whole
  const browserProcess = spawn(findOrInstallBrowser(), args, { detached: true, stdio: 'ignore' });
  browserPids.add(browserProcess.pid);
  browserProcess.once('exit', () => browserPids.delete(browserProcess.pid));
  const readPort = () =>
    existsSync(portFile) && readFileSync(portFile, 'utf8').match(/^\d+(?=\n)/)?.[0];
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${await waitUntil(readPort)}`);
  const [context] = browser.contexts();
  await context.addInitScript(skipDrawing);
  await context.addInitScript(
    (url) => Object.assign(window, { testServerUrl: url }),
    testServerUrl,
  );
  const [page] = context.pages();
  page.on('pageerror', (error) => console.error(`in the page: ${error.message}`));
  const kill = () => process.kill(-browserProcess.pid, 'SIGKILL');
  /** Closes the browser normally, so that it writes everything to the disk. */
  async function close() {
    await (await browser.newBrowserCDPSession()).send('Browser.close').catch(() => {});
    await waitUntil(() => !browserPids.has(browserProcess.pid));
  }
  return Object.assign(player, { page, kill, close });
}

// --- the players ---

/** The player whose device simulates the farm. */
let host;
/** The other player on a shared farm. */
let guest;
/** An account that sends help to the host without being connected. */
let friend;

async function register(nick) {
  const account = await requestServer('POST', '/register', '', { nick, password: 'segredo7' });
  account.user.look = { body: 'f', hat: 'palha' }; // otherwise the game begins with the character editor
  await requestServer('PUT', '/me', account.token, { look: account.user.look });
  return account;
}

/** Creates a player with a browser, and puts the player's farm into its storage. */
async function createPlayer(gameMode, nick, farm) {
  const account = accountMode === 'nobody' ? null : await register(nick);
  const id = account?.user.id ?? 0;
  const singlePlayerStorageKey = id ? `trv-save-3-${id}` : 'trv-save-3';
  const player = await openBrowser({
    gameMode,
    id,
    storageKeys: { alone: singlePlayerStorageKey },
    profile: join(folder, nick),
  });
  await player.page.goto(gameUrl('img/icone.svg'));
  const storageContents = {
    'trv-account': account,
    ...(farm && { 'trv-tela': [singlePlayerStorageKey], [singlePlayerStorageKey]: farm }),
  };
  await player.page.evaluate((contents) => {
    for (const [key, value] of Object.entries(contents)) {
      localStorage.setItem(key, JSON.stringify(value));
    }
  }, storageContents);
  await player.close();
  return openBrowser(player);
}

/** Replaces all players by new ones with new farms. */
async function startNewFarm(killIndex) {
  await host?.close();
  await guest?.close();
  deliveries.clear();
  Object.assign(farmRecords, { alone: { savedStates: [] }, host: { savedStates: [] } });
  const farm = JSON.parse(readFileSync(join(root, 'tests/farm.json'), 'utf8'));
  Object.assign(farm, { workers: [], waiting: {}, tut: -1, savedAt: Date.now() });
  farm.missao = { v: 2, f: ['bosque'] }; // version of the format, and finished missions
  const isShared = accountMode === 'friends';
  host = await createPlayer(
    isShared ? 'host' : 'alone',
    `Rosa${killIndex}`,
    isShared ? null : farm,
  );
  if (isShared) guest = await createPlayer('guest', `Davi${killIndex}`);
  if (host.id) {
    friend = await register(`Amiga${killIndex}`);
    // gives the guest a better sword: a beginner's backpack isn't saved, and would be missing from the farm's amounts
    if (guest) farm.bags = { [guest.id]: { swordLvl: 2 } };
    const { id } = queryRow(
      `INSERT INTO rooms (owner, name, code, code_at, farm, day, kept_by)
      VALUES (?, 'Roça', ?, ?, ?, 23, ?) RETURNING id`,
      ...[host.id, `CODE${killIndex}`, Date.now(), JSON.stringify(farm), host.id],
    );
    host.storageKeys.host = `trv-online-${id}`;
  }
  await openHostsFarm();
}

/** Selectors of the buttons that lead to the farm: from the start screen, and after a lost connection. */
const ENTRANCE_BUTTONS = {
  alone: '#modeOff, #play',
  host: '#modeOn, #onMake, #csGo, #netLostBack:enabled',
  guest: '#modeOn, #onJoin, #svList .btn, #netLostBack:enabled',
};
/** Presses buttons until `hasEntered` returns true. */
async function enterGame({ gameMode, page }, hasEntered) {
  const button = page.locator(ENTRANCE_BUTTONS[gameMode]).locator('visible=true').first();
  const clickButton = async () => {
    await button.click({ timeout: 1000 }).catch(() => {});
    return waitUntil(hasEntered, 800); // an earlier second click would count as a double click
  };
  if (await waitUntil(clickButton, 90_000)) return;
  const path = join(tmpdir(), 'tralvina-crash-test.png');
  await page.screenshot({ path });
  throw new Error(`The player could not enter the farm: see ${path}.`);
}

/** Returns the host's single-player or shared farm as stored on the server, in JSON. */
const readServerFarm = (gameMode) =>
  queryRow(
    gameMode === 'alone'
      ? 'SELECT data AS farm FROM solo_farms WHERE account = ?'
      : 'SELECT farm FROM rooms WHERE owner = ?',
    host.id,
  )?.farm ?? '{}';
/** Returns the time at which a farm in JSON was saved; 0 if there is none. */
const readSaveTime = (farmJson) => JSON.parse(farmJson ?? '{}').savedAt ?? 0;

/** True if a delivery has arrived on the farm that the host isn't playing now: the single-player or the shared one. */
function isOnOtherFarm(key, delivery) {
  const otherMode = host.gameMode === 'host' ? 'alone' : 'host';
  if (
    delivery.isConfirmed &&
    !delivery.gameMode &&
    readServerFarm(otherMode).includes(key.replace(/^key:(help)?/, ''))
  )
    delivery.gameMode = otherMode;
  return delivery.gameMode === otherMode;
}

/** Opens the host's farm again and checks it. `isOnlyConnectionLost`: the page is still open and reconnects. */
async function openHostsFarm(isOnlyConnectionLost = false) {
  const { page, storageKeys, gameMode } = host;
  let savedOnDeviceAt = 0;
  if (!isOnlyConnectionLost) {
    // leaves the game first: its page then sends a last report, which still belongs to the old `currentFarmRecord`
    await page.goto(gameUrl('img/icone.svg'));
    loadedFarm = undefined;
    currentFarmRecord = farmRecords[gameMode];
    savedOnDeviceAt = readSaveTime(
      await page.evaluate((key) => localStorage.getItem(key) ?? undefined, storageKeys[gameMode]),
    );
  }
  const lastSavedAt = Math.max(savedOnDeviceAt, readSaveTime(readServerFarm(gameMode)));
  updateDeliveries();
  const confirmedDeliveries = [...deliveries].filter(([, { isConfirmed }]) => isConfirmed);
  if (!isOnlyConnectionLost) await page.goto(gameUrl());
  await enterGame(host, () => loadedFarm);
  const { from, amounts } = loadedFarm;
  if (from < lastSavedAt)
    reportProblem(`the opened farm is ${lastSavedAt - from} ms older than the last save`);
  for (const [key, delivery] of deliveries)
    if (amounts[key] && isOnOtherFarm(key, delivery))
      reportProblem(`delivered to two farms: ${key}`);
  for (const [key, delivery] of confirmedDeliveries) {
    if (!amounts[key] && !isOnOtherFarm(key, delivery))
      reportProblem(`marked as delivered, but on no farm: ${key}`);
  }
  if (guest) await openGuestsPage();
}

/** Lets the guest enter again, and checks that both devices agree on the guest's goods. */
async function openGuestsPage() {
  const { page, id } = guest;
  if (page.url() === 'about:blank') await page.goto(gameUrl()); // otherwise the page is already waiting to enter
  await enterGame(guest, () => page.evaluate(() => window.crashTest?.isGuest() ?? false));
  let bagDifference;
  const hasSameGoods = async () => {
    const guestGoods = await page.evaluate(() => window.crashTest.readOwnGoods());
    const goodsOnHost = Object.entries(await readAmounts())
      .filter(([item]) => item.startsWith(`${id}:`))
      .map(([item, count]) => [item.split(':')[1], count]);
    bagDifference = describeDifference(guestGoods, Object.fromEntries(goodsOnHost));
    return !bagDifference;
  };
  if (!(await waitUntil(hasSameGoods))) reportProblem(`the guest's goods differ: ${bagDifference}`);
}

// --- playing ---

/** Returns the amounts of everything on the farm, without deliveries. */
const readAmounts = async () =>
  withoutDeliveries(await host.page.evaluate(() => window.crashTest.readAmounts()));

/** Plays the rest of the current action. After a kill, the game itself must do the automatic steps. */
async function finishAction(isAfterKill = false) {
  const { action } = currentFarmRecord;
  const { name, steps, expectedAmounts } = action;
  let amounts;
  /**
   * Waits until at least `minDoneSteps` steps are done. There may be more, because the game does some automatically.
   */
  const waitForStep = (minDoneSteps) =>
    waitUntil(async () => {
      amounts = await readAmounts();
      const stepIndex = countDoneSteps(action, amounts);
      return stepIndex >= minDoneSteps && { index: stepIndex };
    });
  let nextStep = isAfterKill ? await waitForStep(0) : { index: 0 };
  const reachedStep = `${name} ${nextStep.index}/${steps.length}`;
  for (
    let stepIndex = 0;
    nextStep && nextStep.index < steps.length;
    nextStep = await waitForStep(stepIndex + 1)
  ) {
    stepIndex = nextStep.index;
    const { page } = action.guestId ? guest : host;
    if (!isAfterKill || !steps[stepIndex].isAutomatic)
      await page.evaluate((step) => window.crashTest.runStep(step), steps[stepIndex]);
  }
  if (!nextStep)
    reportProblem(`"${name}" doesn't continue: ${describeDifference(amounts, expectedAmounts[0])}`);
  return reachedStep;
}

/** Lets the friend send the host a fish. The server keeps it until the host plays the single-player farm. */
async function sendHelp() {
  const helpKey = `p${Math.floor(random() * 1e9).toString(36)}`;
  await requestServer('GET', `/mundo/fazenda/${host.id}`, friend.token);
  // `t` is the kind of help, `k` its key, and `d` says which fish it is
  const itens = [{ t: 'peixe', k: helpKey, d: { p: 'lambari' } }];
  await requestServer('POST', `/ajuda/${host.id}`, friend.token, { itens });
  const { id } = queryRow('SELECT id FROM helps WHERE key = ?', helpKey);
  deliveries.set(`key:help${id}`, {
    changes: { lambari: 1, [`key:help${id}`]: 1 },
    table: 'helps',
    id,
  });
}

/** Gives the host a pack of coins, as the game's operator can. */
function giveCoins() {
  const { id } = queryRow(
    `INSERT INTO gifts (account, product, reason, at) VALUES (?, 'moedas_1', '', 0) RETURNING id`,
    host.id,
  );
  deliveries.set(`key:pres${id}`, {
    changes: { coins: 1000, [`key:pres${id}`]: 1 },
    table: 'gifts',
    id,
  });
}

/** Updates which deliveries the server has marked as done. */
function updateDeliveries() {
  for (const delivery of deliveries.values()) {
    if (delivery.table)
      delivery.isConfirmed =
        queryRow(`SELECT done FROM ${delivery.table} WHERE id = ?`, delivery.id)?.done === 1;
  }
}

/** Waits until all deliveries have arrived and the server has marked them as done. */
async function waitForDeliveries() {
  let missingDeliveries;
  const haveAllArrived = async () => {
    const amounts = await host.page.evaluate(() => window.crashTest.readAmounts());
    updateDeliveries();
    const expectedDeliveries = [...deliveries].filter(
      ([, { table }]) => table !== 'helps' || host.gameMode === 'alone',
    );
    missingDeliveries = expectedDeliveries.filter(
      ([key, delivery]) => !delivery.isConfirmed || !(amounts[key] || isOnOtherFarm(key, delivery)),
    );
    if (missingDeliveries.length)
      await host.page.evaluate(() => window.crashTest.fetchDeliveriesNow());
    else
      for (const [key, delivery] of deliveries) if (amounts[key]) delivery.gameMode = host.gameMode;
    return !missingDeliveries.length;
  };
  if (!(await waitUntil(haveAllArrived, WAIT_TIMEOUT, 400)))
    reportProblem(`not delivered: ${missingDeliveries.map(([key]) => key)}`);
}

/** Plays a whole action. */
async function playAction(name) {
  if (name === 'opening') {
    if (host.id) giveCoins();
    await openHostsFarm();
  } else {
    if (name === 'help') await sendHelp();
    const guestId = guest && name !== 'shop' && random() < 0.5 ? guest.id : 0;
    await host.page.evaluate(
      (options) => window.crashTest.beginAction(options),
      [name, guestId, random() * 1e9],
    );
    await finishAction();
  }
  await waitForDeliveries();
}

// --- the kills ---

const testPlugin = {
  name: 'crash-test-page',
  transform: (code, id) =>
    id.endsWith('/src/main/farm.ts') ? `${code}\nimport '/tools/crash-test-page.ts';` : undefined,
};
await build({
  root,
  logLevel: 'warn',
  plugins: [testPlugin],
  build: { outDir, emptyOutDir: true },
});
await startGameServer();

const results = {};
for (let killIndex = 0; killIndex < Number(killCount); killIndex++) {
  const startedAt = Date.now();
  if (killIndex % KILLS_PER_FARM === 0) await startNewFarm(killIndex);
  for (let actionsLeft = Math.floor(9 * random() ** 3); actionsLeft; actionsLeft--) {
    await playAction(onlyAction ?? pickRandom(ACTIONS));
  }

  const name = onlyAction ?? ACTIONS[killIndex % ACTIONS.length];
  const victim = pickRandom(VICTIMS);
  const killDelay = Math.round((name === 'opening' ? 6000 : 1500) * random() ** 2);
  const currentAction = playAction(name).catch(() => {}); // the kill makes it fail
  await wait(killDelay);
  wasKilled = true;
  lostSeconds = 0;
  if (victim === 'server' || victim === 'both') {
    loadedFarm = undefined;
    process.kill(server.pid, 'SIGKILL');
  }
  if (victim !== 'server') (victim === 'guest' ? guest : host).kill();
  if (victim === 'server' || victim === 'both') {
    await wait(3000 * random());
    await startGameServer();
  }
  await currentAction;
  wasKilled = false;
  if (victim !== 'server') await openBrowser(victim === 'guest' ? guest : host);
  if (accountMode === 'account') host.gameMode = pickRandom(['alone', 'alone', 'host']);
  if (victim === 'guest' && name !== 'opening') await openGuestsPage();
  // on a shared farm, a crash of the server alone leaves the players' pages open, and these reconnect automatically
  else await openHostsFarm(guest && victim === 'server' && name !== 'opening');
  const reachedStep = await finishAction(true);
  await waitForDeliveries();

  const duration = `${((Date.now() - startedAt) / 1000).toFixed()} s`;
  const verdict = problems.splice(0).join('; ') || 'no problems';
  console.log(
    `${killIndex + 1}. ${victim} killed ${killDelay} ms into "${name}", back at ${reachedStep}, ${lostSeconds.toFixed()} s lost (${duration}): ${verdict}`,
  );
  results[name] ??= { host: 0, guest: 0, server: 0, both: 0, failed: 0 };
  results[name][victim]++;
  if (verdict !== 'no problems') results[name].failed++;
}
console.table(results);
await host.close();
await guest?.close();
await server.stop();
process.exit();

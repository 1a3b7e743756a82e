// Part of `npm run bench`: while ten accounts or one home attack the server, measures how long messages between two
// players take to arrive, and how long the page takes to load. It never fails.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism, loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  addressHeader,
  connect,
  createAccounts,
  openRoom,
  pause,
  percentileOf,
  startBenchServer,
} from './bench-players.mjs';
import { root } from './setup.mjs';

/** Number of multiplayer rooms with two players each, whose messages are measured. */
const ROOM_COUNT = 10;
/** Number of other players in the ranking, on the map and in the chat. */
const OTHER_PLAYER_COUNT = 1000;
/** Number of accounts in the home that attacks alone. Each has a farm of almost the maximum size on the server. */
const HOME_ACCOUNT_COUNT = 140;
/** Duration of each measurement, in seconds. */
const MEASUREMENT_SECONDS = 5;
/**
 * Seconds of attack before the measurement. Rate limits allow many requests at first; in this time, the attackers use
 * them up.
 */
const WARM_UP_SECONDS = 2;
/** How many times per second each player sends their position. */
const POSITION_RATE = 10;
/** Seconds between two loads of the page. */
const PAGE_LOAD_INTERVAL = 0.1;
/** Acceptable ratio of the median latency during an attack to the median without one. */
const MAX_LATENCY_RATIO = 3;

/** The test page's files, with their sizes in bytes, which are about those of the real ones. */
const PAGE_FILES = { 'index.html': 3000, 'a.js': 150_000, 'b.js': 150_000, 'c.js': 150_000 };
const pageFolder = mkdtempSync(join(tmpdir(), 'tralvina-page-'));
for (const [file, size] of Object.entries(PAGE_FILES))
  writeFileSync(join(pageFolder, file), 'x'.repeat(size));
const server = await startBenchServer({ TRALVINA_PAGE: pageFolder });
const serverUrl = `http://127.0.0.1:${server.port}`;

/** Messages that players have received: when each was sent, and how long it took, in ms. */
const messages = [];
const recordMessage = ({ at: sentAt }) =>
  messages.push({ sentAt, latency: performance.now() - sentAt });

async function startRooms(tokens) {
  for (let roomIndex = 0; roomIndex < ROOM_COUNT; roomIndex++) {
    const roomTokens = tokens.slice(2 * roomIndex, 2 * roomIndex + 2);
    const [host, guest] = await Promise.all(
      roomTokens.map((token) => connect(server.port, token, recordMessage)),
    );
    await openRoom(`Sala ${roomIndex}`, host, [guest]);
    for (const { send } of [host, guest]) {
      setInterval(
        () => send({ t: 'relay', d: { k: 'pos', at: performance.now() } }),
        1000 / POSITION_RATE,
      );
    }
  }
}

/** Returns a farm of about `kilobytes` KB as JSON. Lists of numbers take longest to parse. */
const farmJson = (kilobytes) =>
  JSON.stringify({ day: 3, savedAt: 5, tiles: Array(3 * kilobytes).fill(Array(170).fill(1)) });

/** Stores an account's farm for single-player and its farm for friends. */
function addBigFarms(database, accountId) {
  database
    .prepare("INSERT INTO solo_farms (account, rev, saved_at, data) VALUES (?, 'x', 5, ?)")
    .run(accountId, farmJson(150));
  database
    .prepare("INSERT INTO rooms (owner, name, code, code_at, farm) VALUES (?, 'Sala', ?, ?, ?)")
    .run(accountId, `${accountId}`, Date.now(), farmJson(600));
}

async function registerAttacker(attackerIndex) {
  const nick = `Mau${attackerIndex}`;
  const playerIndex = OTHER_PLAYER_COUNT + attackerIndex;
  const headers = {
    'content-type': 'application/json',
    ...addressHeader(playerIndex),
  };
  const body = JSON.stringify({ nick, password: 'segredo' });
  const response = await fetch(`${serverUrl}/api/register`, { method: 'POST', headers, body });
  return { nick, playerIndex, token: (await response.json()).token };
}

const roundMs = (ms) => Number(ms.toFixed(1));

/** Loads the page once and returns the time that it took, in ms. */
async function loadPage() {
  const startedAt = performance.now();
  await Promise.all(
    Object.keys(PAGE_FILES).map(async (file) =>
      (await fetch(`${serverUrl}/${file}`)).arrayBuffer(),
    ),
  );
  return performance.now() - startedAt;
}

/** Measures the messages and the loading of the page during one kind of attack. */
async function measureAttack(attackerProcess, attackName) {
  const attackResult = once(attackerProcess, 'message');
  attackerProcess.send(attackName);
  await pause(WARM_UP_SECONDS);
  const measuredFrom = performance.now();
  const measuredUntil = measuredFrom + 1000 * MEASUREMENT_SECONDS;
  const pageTimes = [];
  while (performance.now() < measuredUntil) {
    pageTimes.push(await loadPage());
    await pause(PAGE_LOAD_INTERVAL);
  }
  const [{ sent, refused }] = await attackResult;
  await loadPage(); // waits until the server has finished the attack's requests
  await pause(1);
  const measuredMessages = messages
    .splice(0)
    .filter(({ sentAt }) => sentAt >= measuredFrom && sentAt < measuredUntil);
  return {
    messageTimes: measuredMessages.map(({ latency }) => latency),
    pageTimes,
    sent,
    refused,
  };
}

try {
  const accountCount = OTHER_PLAYER_COUNT + HOME_ACCOUNT_COUNT;
  const tokens = createAccounts(server.databaseFile, accountCount, (database, id, i) => {
    if (i >= OTHER_PLAYER_COUNT) return addBigFarms(database, id);
    database
      .prepare('INSERT INTO people (account, lvl, house, played) VALUES (?, ?, 1, ?)')
      .run(id, 1 + (i % 90), i);
    database
      .prepare("INSERT INTO messages (channel, author, text, at) VALUES ('mundo', ?, ?, ?)")
      .run(id, 'Oi, gente! Alguém me visita hoje?', Date.now());
  });
  await startRooms(tokens);
  const players = await Promise.all(
    Array.from({ length: 10 }, (_, index) => registerAttacker(index)),
  );
  const settings = JSON.stringify({
    port: server.port,
    seconds: WARM_UP_SECONDS + MEASUREMENT_SECONDS,
    players,
    home: tokens.slice(OTHER_PLAYER_COUNT).map((token) => ({ token, playerIndex: accountCount })),
  });
  const attackerProcess = fork(join(root, 'tools', 'bench-attackers.mjs'), [settings]);
  const [attackNames] = await once(attackerProcess, 'message');
  const rows = [];
  let usualMedians;
  for (const attackName of [...attackNames, attackNames[0]]) {
    const { messageTimes, pageTimes, sent, refused } = await measureAttack(
      attackerProcess,
      attackName,
    );
    const medians = [messageTimes, pageTimes].map((list) => percentileOf(list, 0.5));
    usualMedians ??= medians;
    rows.push({
      attack: attackName,
      'message (ms)': roundMs(medians[0]),
      'page (ms)': roundMs(medians[1]),
      'ratio to no attack': roundMs(Math.max(...medians.map((ms, i) => ms / usualMedians[i]))),
      'message, 99 %': roundMs(percentileOf(messageTimes, 0.99)),
      'page, 99 %': roundMs(percentileOf(pageTimes, 0.99)),
      sent,
      refused,
    });
  }
  attackerProcess.disconnect();
  console.log(
    `Times for a message to a friend and for loading the page during attacks. Acceptable: up to ${MAX_LATENCY_RATIO} times those without an attack.`,
  );
  console.table(rows);
  const [load] = loadavg();
  if (load > availableParallelism() / 2) {
    console.log(`With a load of ${load.toFixed(0)} on this machine, these numbers are unreliable.`);
  }
} catch (error) {
  console.error(`The attacks could not be measured: ${error.message}`);
}
await server.deleteServer();
rmSync(pageFolder, { recursive: true });
process.exit();

// Part of `npm run bench`: measures how long a message between two players takes, and loading the page, while ten
// accounts attack the server. It never fails.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism, loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect, homeOf, openRoom, ownServer, pause, share, signIn } from './bench-players.mjs';
import { root } from './ready.mjs';

const ROOMS = 10;
/** Number of other players in the ranking, on the map and in the chat. */
const PEOPLE = 1000;
/** Seconds of each measurement. */
const SECONDS = 5;
/** Seconds of attack before it, which use up what the rate limits allow at once. */
const LEAD = 2;
/** Messages a second with each player's position. */
const POS = 10;
/** Seconds between two loads of the page. */
const LOADS = 0.1;
/** Acceptable ratio between the median during an attack and the one without. */
const MOST = 3;

const FILES = ['index.html', 'a.js', 'b.js', 'c.js'];
const page = mkdtempSync(join(tmpdir(), 'tralvina-page-'));
for (const file of FILES) writeFileSync(join(page, file), 'x'.repeat(150_000));
const server = await ownServer({ TRALVINA_PAGE: page });
const here = `http://127.0.0.1:${server.port}`;

/** Messages that have arrived: when each was sent, and its latency, in ms. */
const messages = [];
const heard = ({ at }) => messages.push({ at, took: performance.now() - at });

async function play(tokens) {
  for (let room = 0; room < ROOMS; room++) {
    const pair = tokens.slice(2 * room, 2 * room + 2);
    const [host, guest] = await Promise.all(
      pair.map((token) => connect(server.port, token, heard)),
    );
    await openRoom(`Sala ${room}`, host, [guest]);
    for (const { say } of [host, guest]) {
      setInterval(() => say({ t: 'relay', d: { k: 'pos', at: performance.now() } }), 1000 / POS);
    }
  }
}

async function newcomer(n) {
  const nick = `Mau${n}`;
  const headers = { 'content-type': 'application/json', ...homeOf(PEOPLE + n) };
  const body = JSON.stringify({ nick, password: 'segredo' });
  const reply = await fetch(`${here}/api/register`, { method: 'POST', headers, body });
  return { nick, home: PEOPLE + n, token: (await reply.json()).token };
}

const shown = (ms) => Number(ms.toFixed(1));

/** Loads the page once and returns the time that it took, in ms. */
async function loadPage() {
  const at = performance.now();
  await Promise.all(FILES.map(async (file) => (await fetch(`${here}/${file}`)).arrayBuffer()));
  return performance.now() - at;
}

/** Measures the messages and the loading of the page during one kind of attack. */
async function measure(ten, kind) {
  const done = once(ten, 'message');
  ten.send(kind);
  await pause(LEAD);
  const from = performance.now();
  const to = from + 1000 * SECONDS;
  const pages = [];
  while (performance.now() < to) {
    pages.push(await loadPage());
    await pause(LOADS);
  }
  const [{ sent, refused }] = await done;
  await loadPage(); // waits until the server has finished the attack's requests
  await pause(1);
  const counted = messages.splice(0).filter(({ at }) => at >= from && at < to);
  return { ways: counted.map(({ took }) => took), pages, sent, refused };
}

try {
  const tokens = signIn(server.file, PEOPLE, (db, id, i) => {
    db.prepare('INSERT INTO people (account, lvl, house, played) VALUES (?, ?, 1, ?)').run(
      id,
      1 + (i % 90),
      i,
    );
    db.prepare("INSERT INTO messages (channel, author, text, at) VALUES ('mundo', ?, ?, ?)").run(
      id,
      'Oi, gente! Alguém me visita hoje?',
      Date.now(),
    );
  });
  await play(tokens);
  const players = await Promise.all(Array.from({ length: 10 }, (_, n) => newcomer(n)));
  const settings = JSON.stringify({ port: server.port, seconds: LEAD + SECONDS, players });
  const ten = fork(join(root, 'tools', 'bench-ten.mjs'), [settings]);
  const [kinds] = await once(ten, 'message');
  const rows = [];
  let quiet;
  for (const kind of [...kinds, kinds[0]]) {
    const { ways, pages, sent, refused } = await measure(ten, kind);
    const middle = [ways, pages].map((list) => share(list, 0.5));
    quiet ??= middle;
    rows.push({
      'ten accounts': kind,
      'message (ms)': shown(middle[0]),
      'page (ms)': shown(middle[1]),
      'times the quiet': shown(Math.max(...middle.map((ms, i) => ms / quiet[i]))),
      'message, 99 %': shown(share(ways, 0.99)),
      'page, 99 %': shown(share(pages, 0.99)),
      sent,
      refused,
    });
  }
  ten.disconnect();
  console.log(
    `What a message to a friend and the page take while ten accounts do their worst: at most ${MOST} times the quiet.`,
  );
  console.table(rows);
  const [busy] = loadavg();
  if (busy > availableParallelism() / 2) {
    console.log(`With a load of ${busy.toFixed(0)} on this machine that says little.`);
  }
} catch (error) {
  console.error(`the worst could not be measured: ${error.message}`);
}
await server.end();
rmSync(page, { recursive: true });
process.exit();

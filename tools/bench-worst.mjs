// Part of `npm run bench`: what an honest player's message takes to a friend, and the page to load, while
// ten accounts do their worst. It never fails.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism, loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect, homeOf, openRoom, ownServer, pause, share, signIn } from './bench-players.mjs';
import { root } from './ready.mjs';

const ROOMS = 10;
/** Other people of the game, who stand in its ranking, on its map and in its chat. */
const PEOPLE = 1000;
/** Seconds that count, and those before them: what each account may do at once is used up by then. */
const SECONDS = 5;
const LEAD = 2;
/** Times a second that each player tells where he is, and seconds between two loads of the page. */
const POS = 10;
const LOADS = 0.1;
/** How many times the quiet figure the middle one may be. */
const MOST = 3;

const FILES = ['index.html', 'a.js', 'b.js', 'c.js'];
const page = mkdtempSync(join(tmpdir(), 'tralvina-page-'));
for (const file of FILES) writeFileSync(join(page, file), 'x'.repeat(150_000));
const server = await ownServer({ TRALVINA_PAGE: page });
const here = `http://127.0.0.1:${server.port}`;

/** When each message left that has arrived, and how long it was on its way; in ms. */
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

/** Loads the page once; ms. */
async function loadPage() {
  const at = performance.now();
  await Promise.all(FILES.map(async (file) => (await fetch(`${here}/${file}`)).arrayBuffer()));
  return performance.now() - at;
}

/** What messages and page take, in ms, while the ten do something. */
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
  await loadPage(); // what is left of it is over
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

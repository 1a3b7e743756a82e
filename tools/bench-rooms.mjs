// `npm run bench` begins here: a thousand idle players and fifty full rooms on one server, and how
// long what they tell each other is on its way; then a thousand players who have the chat open. It
// never fails.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startServer } from './game-server.mjs';
import { installPackages, root } from './ready.mjs';

const IDLE = 1000;
const ROOMS = 50;
const IN_ROOM = 4;
const SECONDS = 10;
/** Times a second that each player tells where he is, and that a host tells of his farm. */
const POS = 10;
const NEWS = 15;
/** Seconds between two looks of an open chat. */
const LOOK = 2;

installPackages();
const { default: Database } = await import('better-sqlite3');
const { WebSocket } = await import('ws');
const { runnerImport } = await import('vite');
const { module: wire } = await runnerImport('/src/online/wire.ts', { root, configFile: false });

const folder = mkdtempSync(join(tmpdir(), 'tralvina-rooms-'));
const file = join(folder, 'players.sqlite');
const server = await startServer({ TRALVINA_DATA: file });

/** Accounts as if they had signed in, without a thousand passwords to work on. */
function signIn(n) {
  const db = new Database(file);
  const account = db.prepare(
    'INSERT INTO accounts (nick, name, password, since) VALUES (?, ?, ?, 0)',
  );
  const session = db.prepare('INSERT INTO sessions VALUES (?, ?, ?)');
  const tokens = Array.from({ length: n }, (_, i) => `player${i}`);
  db.transaction(() => {
    for (const token of tokens) {
      const { lastInsertRowid } = account.run(token, token, '');
      const kept = createHash('sha256').update(token).digest('base64');
      session.run(kept, lastInsertRowid, Date.now());
    }
  })();
  db.close();
  return tokens;
}

const delays = [];
let measuring = false;

function connect(token) {
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}/api/relay`);
  const waiting = new Map();
  socket.on('open', () => socket.send(JSON.stringify({ t: 'auth', token, v: wire.NET_PROTO })));
  socket.on('message', (text) => {
    const frame = JSON.parse(text);
    if (frame.t === 'relay') {
      if (measuring) delays.push(performance.now() - frame.d.at);
      return;
    }
    if (frame.t === 'error') console.error(frame.message);
    waiting.get(frame.t)?.(frame);
  });
  const say = (frame) => socket.send(JSON.stringify(frame));
  const hear = (kind) => new Promise((done) => waiting.set(kind, done));
  return hear('authed').then(() => ({ say, hear, socket }));
}

/** Processor time in seconds, and memory in MB. */
function cost() {
  const [time, rss] = execFileSync('ps', ['-o', 'time=,rss=', '-p', server.pid], {
    encoding: 'utf8',
  })
    .trim()
    .split(/\s+/);
  const seconds = time.split(/[:-]/).reduce((sum, part) => sum * 60 + Number(part), 0);
  return { seconds, memory: Math.round(rss / 1024) };
}

const pause = (seconds) => new Promise((done) => setTimeout(done, seconds * 1000));

/** A thousand players read the chat, and one in ten writes into it now and then. */
async function chat(tokens) {
  const ask = async (token, path, method = 'GET', body) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const url = `http://127.0.0.1:${server.port}/api${path}`;
    const reply = await fetch(url, { method, headers, body: body && JSON.stringify(body) });
    return reply.json();
  };
  const say = (token) => ask(token, '/chat', 'POST', { canal: 'mundo', texto: 'Oi! Me visita!' });
  for (const token of tokens.slice(0, 100)) await say(token);
  let looks = 0;
  const until = performance.now() + (LOOK + SECONDS) * 1000;
  const before = pause(LOOK).then(() => {
    looks = 0;
    return cost();
  });
  const read = async (token, i) => {
    await pause((LOOK * i) / tokens.length);
    let last = 0;
    for (let n = 0; performance.now() < until; n++) {
      const next = pause(LOOK);
      const { msgs = [] } = await ask(token, `/chat?canal=mundo&apos=${last}`);
      last = msgs.at(-1)?.id ?? last;
      looks++;
      if (i % 10 === 0 && n % 5 === 0) await say(token);
      await next;
    }
  };
  await Promise.all(tokens.map(read));
  const used = cost().seconds - (await before).seconds;
  console.table({
    'players with the chat open': tokens.length,
    'looks a second': Math.round(looks / SECONDS),
    'processor in use': `${Math.round((100 * used) / SECONDS)} %`,
  });
}

try {
  const tokens = signIn(IDLE + ROOMS * IN_ROOM);
  const players = [];
  while (players.length < tokens.length) {
    const next = tokens.slice(players.length, players.length + 100);
    players.push(...(await Promise.all(next.map(connect))));
  }
  const timers = [];
  const tell = (player, times, d) =>
    timers.push(
      setInterval(
        () => player.say({ t: 'relay', d: { ...d, at: performance.now() } }),
        1000 / times,
      ),
    );
  for (let room = 0; room < ROOMS; room++) {
    const [host, ...guests] = players.splice(0, IN_ROOM);
    host.say({ t: 'host', name: `Sala ${room}`, private: false, password: '' });
    const { room: info } = await host.hear('hosted');
    for (const guest of guests) {
      guest.say({ t: 'join', room: info.id, password: '' });
      await guest.hear('joined');
    }
    for (const player of [host, ...guests]) tell(player, POS, { k: 'pos', x: 1.25, z: 2.5, y: 3 });
    tell(host, NEWS, { k: 'w', w: 'x'.repeat(800) });
  }
  await new Promise((done) => setTimeout(done, 1000));
  const before = cost();
  measuring = true;
  await new Promise((done) => setTimeout(done, SECONDS * 1000));
  measuring = false;
  const after = cost();
  for (const timer of timers) clearInterval(timer);
  delays.sort((a, b) => a - b);
  const share = (part) => `${delays[Math.floor(delays.length * part)].toFixed(1)} ms`;
  console.table({
    'players connected': IDLE + ROOMS * IN_ROOM,
    'full rooms': ROOMS,
    'messages a second': Math.round(delays.length / SECONDS),
    'on their way, median': share(0.5),
    'on their way, 99 %': share(0.99),
    'processor in use': `${Math.round((100 * (after.seconds - before.seconds)) / SECONDS)} %`,
    'memory in MB': after.memory,
  });
  await chat(tokens.slice(0, IDLE));
} catch (error) {
  console.error(`the rooms could not be measured: ${error.message}`);
}
await server.stop();
rmSync(folder, { recursive: true });
process.exit();

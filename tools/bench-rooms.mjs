// The first part of `npm run bench`. Measures the latency of messages while a thousand idle players and fifty full
// rooms are on one server, then the load of a thousand players who have the chat open. It never fails.
import { execFileSync } from 'node:child_process';
import { connect, homeOf, openRoom, ownServer, pause, share, signIn } from './bench-players.mjs';

const IDLE = 1000;
const ROOMS = 50;
const IN_ROOM = 4;
const SECONDS = 10;
/** Messages a second with each player's position. */
const POS = 10;
/** Messages a second with which a host describes his farm. */
const NEWS = 15;
/** Seconds between two requests of an open chat. */
const LOOK = 2;

const server = await ownServer();

const delays = [];
let measuring = false;
const heard = ({ at }) => measuring && delays.push(performance.now() - at);

/** Returns the CPU time that the server has used, in seconds, and its memory in MB. */
function cost() {
  const [time, rss] = execFileSync('ps', ['-o', 'time=,rss=', '-p', server.pid], {
    encoding: 'utf8',
  })
    .trim()
    .split(/\s+/);
  const seconds = time.split(/[:-]/).reduce((sum, part) => sum * 60 + Number(part), 0);
  return { seconds, memory: Math.round(rss / 1024) };
}

/** Measures the load while all these players have the chat open, and one in ten writes now and then. */
async function chat(tokens) {
  const ask = async (token, path, method = 'GET', body) => {
    const headers = {
      ...homeOf(tokens.indexOf(token)),
      authorization: `Bearer ${token}`,
      'content-type': 'application/json',
    };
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
  const tokens = signIn(server.file, IDLE + ROOMS * IN_ROOM);
  const players = [];
  while (players.length < tokens.length) {
    const next = tokens.slice(players.length, players.length + 100);
    players.push(...(await Promise.all(next.map((token) => connect(server.port, token, heard)))));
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
    await openRoom(`Sala ${room}`, host, guests);
    for (const player of [host, ...guests]) tell(player, POS, { k: 'pos', x: 1.25, z: 2.5, y: 3 });
    tell(host, NEWS, { k: 'w', w: 'x'.repeat(800) });
  }
  await pause(1);
  const before = cost();
  measuring = true;
  await pause(SECONDS);
  measuring = false;
  const after = cost();
  for (const timer of timers) clearInterval(timer);
  const below = (part) => `${share(delays, part).toFixed(1)} ms`;
  console.table({
    'players connected': IDLE + ROOMS * IN_ROOM,
    'full rooms': ROOMS,
    'messages a second': Math.round(delays.length / SECONDS),
    'on their way, median': below(0.5),
    'on their way, 99 %': below(0.99),
    'processor in use': `${Math.round((100 * (after.seconds - before.seconds)) / SECONDS)} %`,
    'memory in MB': after.memory,
  });
  await chat(tokens.slice(0, IDLE));
} catch (error) {
  console.error(`the rooms could not be measured: ${error.message}`);
}
await server.end();
process.exit();

// Ten accounts that attack the server, for `bench-worst.mjs`. They run in a process of their own, so that they don't
// slow down the measurement. It sends the list of attacks, then runs the one that it is told for some seconds.
import { homeOf, openLine, pause } from './bench-players.mjs';

const { port, seconds, players } = JSON.parse(process.argv[2]);
/** The present attack: when it ends, and how many requests were sent, and refused by a rate limit. */
let round = { until: 0, sent: 0, refused: 0 };

async function ask({ token, home }, method, path, body) {
  const headers = { ...homeOf(home), authorization: `Bearer ${token}` };
  if (body) headers['content-type'] = 'application/json';
  const mine = round;
  mine.sent++;
  const reply = await fetch(`http://127.0.0.1:${port}/api${path}`, { method, headers, body });
  await reply.arrayBuffer();
  if (reply.status === 429) mine.refused++;
  else if (!reply.ok) mine.wrong = `${method} ${path}: ${reply.status}`;
}

/** Returns an attack in which each account repeats `work` without a pause, `atOnce` times in parallel. */
const all = (atOnce, work) => () => {
  const { until } = round; // a response may arrive during the next attack
  const one = async (player) => {
    while (Date.now() < until) await work(player).catch(() => pause(0.01));
  };
  return Promise.all(
    players.flatMap((player) => Array.from({ length: atOnce }, () => one(player))),
  );
};

/** Just under 1 MB, the maximum size of a message, with the content that takes longest to parse. */
const LONG = Array.from({ length: 2900 }, () => Array(170).fill(1));
const FRAME = JSON.stringify({ t: 'relay', d: LONG });
/** A tenth of that: the rate limit allows an account a farm of 1 MB only every eight seconds. */
const tiles = LONG.slice(0, 290);
const FARM = JSON.stringify({ data: { day: 3, savedAt: 5, tiles }, force: true, nth: 1 });

/** Opens a room and sends messages without a pause, until the server closes the connection. */
const flood = ({ token }) =>
  new Promise((done) => {
    const mine = round;
    const socket = openLine(port, token);
    const send = () => {
      if (socket.readyState !== socket.OPEN) return;
      if (Date.now() > mine.until) return socket.terminate();
      mine.sent++;
      socket.send(FRAME, send);
    };
    socket.on('open', () => {
      socket.send(JSON.stringify({ t: 'host', name: 'Sala', private: false, password: '' }));
      send();
    });
    socket.on('error', () => {}); // `close` follows
    socket.on('close', (code) => {
      if (code === 1008) mine.refused++;
      setTimeout(done, 20);
    });
  });

const password = 'segredo';
const credentials = (nick) => JSON.stringify({ nick, password });
const anybody = () => `N${Math.random().toString(36).slice(2, 12)}`;

const WORST = {
  nothing: () => pause(seconds),
  'sign in': all(10, (p) => ask(p, 'POST', '/login', credentials(p.nick))),
  'make accounts': all(5, (p) => ask(p, 'POST', '/register', credentials(anybody()))),
  'read the ranking': all(10, (p) => ask(p, 'GET', '/mundo/ranking?tipo=nivel')),
  'read map and chat': all(5, async (p) => {
    await ask(p, 'GET', '/mundo?n=200');
    await ask(p, 'GET', '/chat?canal=mundo');
  }),
  'send 1 MB to their rooms': all(1, flood),
  'save farms of 100 KB': all(4, (p) => ask(p, 'PUT', '/save/solo', FARM)),
};

process.on('message', async (kind) => {
  round = { until: Date.now() + 1000 * seconds, sent: 0, refused: 0 };
  await Promise.race([WORST[kind](), pause(seconds + 1)]);
  if (round.wrong) console.error(`this measured nothing: ${round.wrong}`);
  process.send(round);
});
process.on('disconnect', () => process.exit());
process.send(Object.keys(WORST));

// Accounts that attack the server, for `bench-attacks.mjs`. They run in a process of their own, so that they don't slow
// down the measurement. The process first sends the names of all attacks. Then it receives one name at a time,
// runs that attack, and sends back its result.
import { addressHeader, openSocket, pause } from './bench-players.mjs';

const { port, seconds, players, home } = JSON.parse(process.argv[2]);
/** The current attack: when it ends (in ms), how many requests were sent, and how many of them a rate limit refused. */
let currentAttack = { endsAt: 0, sent: 0, refused: 0 };

async function request({ token, playerIndex }, method, path, body) {
  const headers = { ...addressHeader(playerIndex), authorization: `Bearer ${token}` };
  if (body) headers['content-type'] = 'application/json';
  const attack = currentAttack;
  attack.sent++;
  const response = await fetch(`http://127.0.0.1:${port}/api${path}`, { method, headers, body });
  await response.arrayBuffer();
  if (response.status === 429) attack.refused++;
  else if (!response.ok) attack.failedRequest = `${method} ${path}: ${response.status}`;
}

/** Returns an attack in which each account repeats `action` without a pause, `parallelCount` times in parallel. */
const repeatedAttack = (parallelCount, action) => () => {
  // kept here, because `currentAttack` may already be the next attack when a response arrives
  const { endsAt } = currentAttack;
  const repeatAction = async (player) => {
    while (Date.now() < endsAt) await action(player).catch(() => pause(0.01));
  };
  return Promise.all(
    players.flatMap((player) => Array.from({ length: parallelCount }, () => repeatAction(player))),
  );
};

/** Content of a message of almost 1 MB, the maximum size. Lists of numbers take longest to parse. */
const SLOW_CONTENT = Array.from({ length: 2900 }, () => Array(170).fill(1));
const SLOW_MESSAGE = JSON.stringify({ t: 'relay', d: SLOW_CONTENT });
/**
 * Beds of a farm of 100 KB for uploads. With a farm of 1 MB, the rate limit would allow an account only one upload in
 * eight seconds.
 */
const slowTiles = SLOW_CONTENT.slice(0, 290);
const FARM_UPLOAD = JSON.stringify({
  data: { day: 3, savedAt: 5, tiles: slowTiles },
  force: true,
  nth: 1,
});

/** Opens a room and sends messages without a pause, until the server closes the connection. */
const floodRoom = ({ token }) =>
  new Promise((done) => {
    const attack = currentAttack;
    const socket = openSocket(port, token);
    const send = () => {
      if (socket.readyState !== socket.OPEN) return;
      if (Date.now() > attack.endsAt) return socket.terminate();
      attack.sent++;
      socket.send(SLOW_MESSAGE, send);
    };
    socket.on('open', () => {
      socket.send(JSON.stringify({ t: 'host', name: 'Sala', private: false, password: '' }));
      send();
    });
    socket.on('error', () => {}); // `close` follows
    socket.on('close', (code) => {
      if (code === 1008) attack.refused++;
      setTimeout(done, 20);
    });
  });

/** Returns an attack in which one home repeats a request without a pause, `parallelCount` times in parallel. */
const attackFromHome = (parallelCount, path, method, body) => () => {
  const attack = currentAttack;
  const repeatRequest = async (_, i) => {
    const headers = { ...addressHeader(home.playerIndex), 'content-type': 'application/json' };
    headers.authorization = `Bearer ${home.tokens[i % home.tokens.length]}`;
    while (Date.now() < attack.endsAt) {
      attack.sent++;
      await fetch(`http://127.0.0.1:${port}${path}`, { method, headers, body })
        .then((response) => response.arrayBuffer())
        .catch(() => pause(0.01));
    }
  };
  return Promise.all(Array.from({ length: parallelCount }, repeatRequest));
};

/** Each account of the home opens its big farm as often as the server allows in a minute. */
const reopenFarms = () => {
  for (const token of home.tokens) {
    const socket = openSocket(port, token, addressHeader(home.playerIndex));
    const frame = JSON.stringify({ t: 'host', name: 'Sala', private: false, password: '' });
    socket.on('open', () => {
      for (let i = 0; i < 20; i++) socket.send(frame);
    });
    socket.on('message', () => currentAttack.sent++);
    socket.on('error', () => {}); // the server may have refused the connection
    setTimeout(() => socket.terminate(), 1000 * seconds);
  }
  return pause(seconds);
};

const password = 'segredo';
const credentialsJson = (nick) => JSON.stringify({ nick, password });
const randomNick = () => `N${Math.random().toString(36).slice(2, 12)}`;

const ATTACKS = {
  nothing: () => pause(seconds),
  'sign in': repeatedAttack(10, (player) =>
    request(player, 'POST', '/login', credentialsJson(player.nick)),
  ),
  'make accounts': repeatedAttack(5, (player) =>
    request(player, 'POST', '/register', credentialsJson(randomNick())),
  ),
  'read the ranking': repeatedAttack(10, (player) =>
    request(player, 'GET', '/mundo/ranking?tipo=nivel'),
  ),
  'read map and chat': repeatedAttack(5, async (player) => {
    await request(player, 'GET', '/mundo?n=200');
    await request(player, 'GET', '/chat?canal=mundo');
  }),
  'send 1 MB to their rooms': repeatedAttack(1, floodRoom),
  'save farms of 100 KB': repeatedAttack(4, (player) =>
    request(player, 'PUT', '/save/solo', FARM_UPLOAD),
  ),
  'one home: long paths': attackFromHome(1, `/${'%C3%'.repeat(3900)}`),
  'one home: the page': attackFromHome(5000, '/'),
  'one home: open big farms': reopenFarms,
  'one home: tiny uploads': attackFromHome(140, '/api/save/solo', 'PUT', '{"data":{"day":3}}'),
};

process.on('message', async (attackName) => {
  currentAttack = { endsAt: Date.now() + 1000 * seconds, sent: 0, refused: 0 };
  await Promise.race([ATTACKS[attackName](), pause(seconds + 1)]);
  if (currentAttack.failedRequest)
    console.error(
      `The attack's requests failed, so its figures are invalid: ${currentAttack.failedRequest}`,
    );
  process.send(currentAttack);
});
process.on('disconnect', () => process.exit());
process.send(Object.keys(ATTACKS));

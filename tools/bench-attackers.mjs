// Accounts that attack the server, for `bench-attacks.mjs`. They run in a process of their own, so that they don't slow
// down the measurement. The process first sends the names of all attacks. Then it receives one name at a time,
// runs that attack, and sends back its result.
import { addressHeader, openSocket, pause } from './bench-players.mjs';

const { port, seconds, players, home } = JSON.parse(process.argv[2]);
/** The current attack: when it ends (in ms), how many requests were sent, and how many of them a rate limit refused. */
let currentAttack = { endsAt: 0, sent: 0, refused: 0 };

async function request({ token, playerIndex }, method, path, body, expectedError) {
  const headers = { ...addressHeader(playerIndex), authorization: `Bearer ${token}` };
  if (body) headers['content-type'] = 'application/json';
  const attack = currentAttack;
  attack.sent++;
  const response = await fetch(`http://127.0.0.1:${port}${path}`, { method, headers, body });
  await response.arrayBuffer();
  if (response.status === 429) attack.refused++;
  else if (!response.ok && response.status !== expectedError)
    attack.failedRequest = `${method} ${path}: ${response.status}`;
}

/**
 * Returns an attack in which each account repeats `action` without a pause, `parallelCount` times in parallel. By
 * default, the ten accounts attack.
 */
const repeatedAttack = (parallelCount, action, attackers) => () => {
  // kept here, because `currentAttack` may already be the next attack when a response arrives
  const { endsAt } = currentAttack;
  const repeatAction = async (player) => {
    while (Date.now() < endsAt) await action(player).catch(() => pause(0.01));
  };
  const repeatInParallel = (player) =>
    Array.from({ length: parallelCount }, () => repeatAction(player));
  return Promise.all((attackers ?? players).flatMap(repeatInParallel));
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

/** Each account of the home opens its big farm as often as the server allows in a minute. */
const reopenFarms = () => {
  for (const { token, playerIndex } of home) {
    const socket = openSocket(port, token, addressHeader(playerIndex));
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
/** Only digits, because random letters may form a swear word, which the server refuses. */
const randomNick = () => `N${Math.random().toString().slice(2, 12)}`;

const ATTACKS = {
  nothing: () => pause(seconds),
  'sign in': repeatedAttack(10, (player) =>
    request(player, 'POST', '/api/login', credentialsJson(player.nick)),
  ),
  'make accounts': repeatedAttack(5, (player) =>
    request(player, 'POST', '/api/register', credentialsJson(randomNick())),
  ),
  'read the ranking': repeatedAttack(10, (player) =>
    request(player, 'GET', '/api/mundo/ranking?tipo=nivel'),
  ),
  'read map and chat': repeatedAttack(5, async (player) => {
    await request(player, 'GET', '/api/mundo?n=200');
    await request(player, 'GET', '/api/chat?canal=mundo');
  }),
  'send 1 MB to their rooms': repeatedAttack(1, floodRoom),
  'save farms of 100 KB': repeatedAttack(4, (player) =>
    request(player, 'PUT', '/api/save/solo', FARM_UPLOAD),
  ),
  'one home: long paths': repeatedAttack(
    1,
    (player) => request(player, 'GET', `/${'%C3%'.repeat(3900)}`, undefined, 404),
    home.slice(0, 1),
  ),
  'one home: the page': repeatedAttack(36, (player) => request(player, 'GET', '/'), home),
  'one home: open big farms': reopenFarms,
  'one home: tiny uploads': repeatedAttack(
    1,
    (player) => request(player, 'PUT', '/api/save/solo', '{"data":{"day":3}}', 409),
    home,
  ),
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

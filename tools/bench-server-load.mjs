// The first part of `npm run bench`. Measures the latency of messages while a thousand idle players and fifty full
// rooms are on one server, then the load of a thousand players who have the chat open. It never fails.
import { execFileSync } from 'node:child_process';
import {
  addressHeader,
  connect,
  createAccounts,
  openRoom,
  pause,
  percentileOf,
  startBenchServer,
} from './bench-players.mjs';

/** Number of connected players who are in no room. */
const IDLE_PLAYER_COUNT = 1000;
/** Number of multiplayer rooms, all of them full. */
const ROOM_COUNT = 50;
const PLAYERS_PER_ROOM = 4;
/** Duration of each measurement, in seconds. */
const MEASUREMENT_SECONDS = 10;
/** How many times per second each player sends their position. */
const POSITION_RATE = 10;
/** How many times per second each host sends the state of the farm. */
const HOST_MESSAGE_RATE = 15;
/** Seconds between two requests for new messages while the chat is open. */
const CHAT_REQUEST_INTERVAL = 2;

const server = await startBenchServer();

/** How long each message took to arrive, in ms. */
const latencies = [];
let isMeasuring = false;
const recordLatency = ({ at }) => isMeasuring && latencies.push(performance.now() - at);

/** Returns the CPU time that the server has used, in seconds, and its memory in MB. */
function readServerUsage() {
  const [time, rss] = execFileSync('ps', ['-o', 'time=,rss=', '-p', server.pid], {
    encoding: 'utf8',
  })
    .trim()
    .split(/\s+/);
  const seconds = time.split(/[:-]/).reduce((sum, timePart) => sum * 60 + Number(timePart), 0);
  return { seconds, memory: Math.round(rss / 1024) };
}

/** Measures the server's load while all these players have the chat open, and every tenth writes every ten seconds. */
async function measureChat(tokens) {
  const request = async (token, path, method = 'GET', body) => {
    const headers = {
      ...addressHeader(tokens.indexOf(token)),
      authorization: `Bearer ${token}`,
      'content-type': 'application/json',
    };
    const url = `http://127.0.0.1:${server.port}/api${path}`;
    const response = await fetch(url, { method, headers, body: body && JSON.stringify(body) });
    return response.json();
  };
  const writeMessage = (token) =>
    request(token, '/chat', 'POST', { canal: 'mundo', texto: 'Oi! Me visita!' });
  for (const token of tokens.slice(0, 100)) await writeMessage(token);
  let requestCount = 0;
  const endsAt = performance.now() + (CHAT_REQUEST_INTERVAL + MEASUREMENT_SECONDS) * 1000;
  const usageBefore = pause(CHAT_REQUEST_INTERVAL).then(() => {
    requestCount = 0;
    return readServerUsage();
  });
  const pollChat = async (token, i) => {
    await pause((CHAT_REQUEST_INTERVAL * i) / tokens.length);
    let lastMessageId = 0;
    for (let pollIndex = 0; performance.now() < endsAt; pollIndex++) {
      const nextPoll = pause(CHAT_REQUEST_INTERVAL);
      const { msgs = [] } = await request(token, `/chat?canal=mundo&apos=${lastMessageId}`);
      lastMessageId = msgs.at(-1)?.id ?? lastMessageId;
      requestCount++;
      if (i % 10 === 0 && pollIndex % 5 === 0) await writeMessage(token);
      await nextPoll;
    }
  };
  await Promise.all(tokens.map(pollChat));
  const cpuSeconds = readServerUsage().seconds - (await usageBefore).seconds;
  console.table({
    'players with the chat open': tokens.length,
    'chat requests per second': Math.round(requestCount / MEASUREMENT_SECONDS),
    'CPU usage': `${Math.round((100 * cpuSeconds) / MEASUREMENT_SECONDS)} %`,
  });
}

try {
  const tokens = createAccounts(
    server.databaseFile,
    IDLE_PLAYER_COUNT + ROOM_COUNT * PLAYERS_PER_ROOM,
  );
  const players = [];
  while (players.length < tokens.length) {
    const nextTokens = tokens.slice(players.length, players.length + 100);
    players.push(
      ...(await Promise.all(nextTokens.map((token) => connect(server.port, token, recordLatency)))),
    );
  }
  const timers = [];
  const sendRegularly = (player, messagesPerSecond, content) =>
    timers.push(
      setInterval(
        () => player.send({ t: 'relay', d: { ...content, at: performance.now() } }),
        1000 / messagesPerSecond,
      ),
    );
  for (let roomIndex = 0; roomIndex < ROOM_COUNT; roomIndex++) {
    const [host, ...guests] = players.splice(0, PLAYERS_PER_ROOM);
    await openRoom(`Sala ${roomIndex}`, host, guests);
    for (const player of [host, ...guests])
      sendRegularly(player, POSITION_RATE, { k: 'pos', x: 1.25, z: 2.5, y: 3 });
    sendRegularly(host, HOST_MESSAGE_RATE, { k: 'w', w: 'x'.repeat(800) });
  }
  await pause(1);
  const usageBefore = readServerUsage();
  isMeasuring = true;
  await pause(MEASUREMENT_SECONDS);
  isMeasuring = false;
  const usageAfter = readServerUsage();
  for (const timer of timers) clearInterval(timer);
  const percentileText = (fraction) => `${percentileOf(latencies, fraction).toFixed(1)} ms`;
  console.table({
    'players connected': IDLE_PLAYER_COUNT + ROOM_COUNT * PLAYERS_PER_ROOM,
    'full rooms': ROOM_COUNT,
    'messages per second': Math.round(latencies.length / MEASUREMENT_SECONDS),
    'latency, median': percentileText(0.5),
    'latency, 99 %': percentileText(0.99),
    'CPU usage': `${Math.round((100 * (usageAfter.seconds - usageBefore.seconds)) / MEASUREMENT_SECONDS)} %`,
    'memory in MB': usageAfter.memory,
  });
  await measureChat(tokens.slice(0, IDLE_PLAYER_COUNT));
} catch (error) {
  console.error(`The server's load could not be measured: ${error.message}`);
}
await server.deleteServer();
process.exit();

import { readFile } from 'node:fs/promises';
import { request } from 'node:http';
import { connect } from 'node:net';
import { expect, test, vi } from 'vitest';
import { addAccount, createSession } from './account/accounts';
import { sql } from './core/database';
import { normalizeAddress } from './core/http';
import {
  connectToRelay,
  createPlayer,
  password,
  registerAccount,
  sendRequest,
  serverUrlWithoutScheme,
} from './test-players';

// Clients that send many or expensive requests must wait, and don't slow down others.

test('many sign-ins from one household delay neither other households nor the reading of files', async () => {
  await registerAccount('Ana');
  let finishedCount = 0;
  const signIn = async (clientAddress: string) => {
    const { status } = await sendRequest(
      'POST',
      '/login',
      { nick: 'Ana', password },
      '',
      clientAddress,
    );
    finishedCount++;
    return status;
  };
  const signInSevenTimes = (clientAddress: string) =>
    Promise.all(Array.from({ length: 7 }, () => signIn(clientAddress)));

  const startTime = Date.now();
  // twenty addresses that belong to the same household
  const householdAddresses = Array.from({ length: 20 }, (_, i) => `2001:db8:0:${i + 100}::1`);
  const householdSignIns = Promise.all(householdAddresses.map(signIn));
  let slowestRead = 0;
  let isReading = true;
  const fileReads = (async () => {
    while (isReading) {
      const readStart = Date.now();
      await readFile('package.json');
      slowestRead = Math.max(slowestRead, Date.now() - readStart);
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  })();
  await new Promise((resolve) => setTimeout(resolve, 100)); // until all requests have arrived
  await signIn('10.0.0.5');
  expect(finishedCount).toBeLessThan(10);
  expect((await householdSignIns).every((status) => status === 200)).toBe(true);
  isReading = false;
  await fileReads;
  expect(slowestRead).toBeLessThan((Date.now() - startTime) / 4);

  // right passwords are limited, too, because checking them costs as much: twenty are allowed in ten minutes
  const statuses = [];
  for (let i = 0; i < 3; i++) statuses.push(...(await signInSevenTimes('10.0.0.1')));
  expect(statuses.filter((status) => status === 429)).toHaveLength(1);
});

test('sign-ins that clients abort while waiting are dropped, and don’t count as attempts', async () => {
  await registerAccount('Apressada');
  const login = (typedPassword: string, signal?: AbortSignal) =>
    fetch(`http:${serverUrlWithoutScheme()}/api/login`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'x-forwarded-for': '10.0.0.60' },
      body: JSON.stringify({ nick: 'Apressada', password: typedPassword }),
      signal,
    }).then(
      ({ status }) => status,
      () => 0,
    );
  const abortController = new AbortController();
  const abortedSignIns = Array.from({ length: 8 }, () => login('errada', abortController.signal));
  await new Promise((resolve) => setTimeout(resolve, 50)); // until all requests have arrived
  abortController.abort();
  await Promise.all(abortedSignIns);
  await vi.waitFor(async () => expect(await login(password)).toBe(200), { timeout: 10_000 });
});

test('a player who sends too many requests is refused with a delay, and others aren’t', async () => {
  const flooder = await createPlayer('Bia');
  const otherPlayer = await createPlayer('Caio');
  const floodedRequests = Array.from({ length: 80 }, async () => {
    const startTime = Date.now();
    const { status } = await flooder.request('GET', '/mundo/ranking?tipo=nivel');
    return { status, ms: Date.now() - startTime };
  });
  // other players can send as many requests as a page does while it opens
  const ordinaryResponses = await Promise.all(
    Array.from({ length: 40 }, () => otherPlayer.request('GET', '/mundo')),
  );
  expect(ordinaryResponses.every(({ status }) => status === 200)).toBe(true);
  const refusedResponses = (await Promise.all(floodedRequests)).filter(
    ({ status }) => status === 429,
  );
  expect(refusedResponses.length).toBeGreaterThan(0);
  expect(Math.min(...refusedResponses.map(({ ms }) => ms))).toBeGreaterThan(900);

  // requests without an account count for the household
  const credentials = { nick: 'Bia', password };
  const tryToRegister = async (clientAddress: string) =>
    (await sendRequest('POST', '/register', credentials, '', clientAddress)).status;
  const statuses: number[] = [];
  while (!statuses.includes(429)) {
    // a request may fail because its connection was closed after the delay
    const requests = Array.from({ length: 300 }, () => tryToRegister('10.0.0.20').catch(() => 0));
    statuses.push(...(await Promise.all(requests)));
  }
  expect(statuses.filter((status) => status === 409).length).toBeGreaterThanOrEqual(600);
  expect(await tryToRegister('10.0.0.21')).toBe(409);
});

test('a household that sends many requests delays mostly its own', async () => {
  const createToken = (nick: string) => createSession(addAccount(nick, '')?.id ?? 0);
  const pupilTokens = Array.from({ length: 10 }, (_, i) => createToken(`Aluno${i}`));
  const otherToken = createToken('Vizinho');
  // opens the connections: otherwise the requests would arrive so slowly that none had to wait
  await Promise.all(
    Array.from({ length: 401 }, async () => {
      await (await fetch(`http:${serverUrlWithoutScheme()}/health`)).text();
    }),
  );
  let finishedCount = 0;
  const pupilRequests = Array.from({ length: 400 }, async (_, i) => {
    const { status } = await sendRequest('GET', '/me', undefined, pupilTokens[i % 10], '10.0.0.90');
    finishedCount++;
    return status;
  });
  expect((await sendRequest('GET', '/me', undefined, otherToken, '10.0.0.91')).status).toBe(200);
  expect(finishedCount).toBeLessThan(200);
  expect(new Set(await Promise.all(pupilRequests))).toEqual(new Set([200]));
});

test('long paths full of percent signs don’t keep the server busy', async () => {
  const url = `http:${serverUrlWithoutScheme()}/${'%C3%'.repeat(3900)}`;
  const durations: number[] = [];
  while (durations.length < 40) {
    const startTime = Date.now();
    await (await fetch(url)).text();
    durations.push(Date.now() - startTime);
  }
  // only the fastest request counts: on a busy machine, the others also wait for the processor
  expect(Math.min(...durations)).toBeLessThan(5);
});

test('an upload is saved even if the page closes right after sending it, while other requests wait', async () => {
  const { token } = await registerAccount('Fechada');
  const { port } = new URL(`http:${serverUrlWithoutScheme()}`);
  const body = JSON.stringify({ data: { day: 7, savedAt: 5 }, nth: 1 });
  const otherRequests = 'GET /api/version HTTP/1.1\r\nHost: localhost\r\n\r\n'.repeat(50);
  connect(Number(port)).end(
    `${otherRequests}PUT /api/save/solo HTTP/1.1\r\nHost: localhost\r\nAuthorization: Bearer ${token}\r\n` +
      `Content-Type: application/json\r\nContent-Length: ${body.length}\r\n\r\n${body}`,
  );
  await vi.waitFor(async () =>
    expect((await sendRequest('GET', '/save/solo', undefined, token)).data.data?.day).toBe(7),
  );
});

test('an account’s limit for sent data counts all of its connections together', async () => {
  const longFrame = { t: 'relay', d: 'x'.repeat(1_000_000) };
  const { token } = await registerAccount('Dora');
  const firstPage = await connectToRelay(token);
  firstPage.send(longFrame);
  firstPage.send({ t: 'ping' });
  await firstPage.receive('pong');
  const secondPage = await connectToRelay(token);
  await secondPage.receive('authed');
  secondPage.send(longFrame);
  secondPage.send(longFrame);
  secondPage.send({ t: 'ping' });
  expect(await Promise.race([secondPage.closed, secondPage.receive('pong')])).toBe(1008);
  const reconnections = Array.from({ length: 30 }, async () => {
    const { t } = await (await connectToRelay(token)).receive('authed', 'error');
    return t;
  });
  expect(await Promise.all(reconnections)).toContain('error');

  // a host may send a large farm four times at once: to three friends and to the server
  const { token: hostToken } = await registerAccount('Elis');
  const host = await connectToRelay(hostToken);
  host.send({ t: 'host', name: 'Grande', private: false, password: '' });
  await host.receive('hosted');
  for (let i = 0; i < 4; i++) host.send({ t: 'relay', d: 'x'.repeat(300_000) });
  host.send({ t: 'ping' });
  expect(await Promise.race([host.closed, host.receive('pong')])).toEqual({ t: 'pong' });
  // once a long frame has arrived, its memory is free again, so hosts can still upload their own farms hours later
  for (let i = 0; i < 5; i++) {
    vi.mocked(performance.now).mockReturnValue(performance.now() + 10_000);
    host.send({ t: 'relay', d: 'x'.repeat(900_000) });
    host.send({ t: 'ping' });
    await host.receive('pong');
  }
  const upload = { data: { day: 1, text: 'x'.repeat(100_000) } };
  expect((await sendRequest('PUT', '/save/solo', upload, hostToken)).status).toBe(200);
});

test('a player who floods the server with pongs is disconnected', async () => {
  const page = await connectToRelay((await registerAccount('Fabi')).token);
  await page.receive('authed');
  for (let i = 0; i < 2000; i++) page.socket.pong();
  page.send({ t: 'ping' });
  expect(await Promise.race([page.closed, page.receive('pong')])).toBe(1008);
});

test('unfinished uploads don’t prevent others from saving, and a school class can save at the same time', async () => {
  const pupilTokens = Array.from({ length: 420 }, (_, i) =>
    createSession(addAccount(`Caderno${i}`, '')?.id ?? 0),
  );
  const host = await connectToRelay(createSession(addAccount('Turma', '')?.id ?? 0));
  host.send({ t: 'host', name: 'Turma', private: false, password: '' });
  await host.receive('hosted');
  const upload = { data: { day: 200, more: 'x'.repeat(60_000) }, nth: 1 };
  const uploadFarm = async (token = '') =>
    (await sendRequest('PUT', '/save/solo', upload, token, '10.0.0.80')).status;
  expect(new Set(await Promise.all(pupilTokens.slice(0, 200).map(uploadFarm)))).toEqual(
    new Set([200]),
  );
  const unfinishedUploads = pupilTokens.map((token) =>
    request(`http:${serverUrlWithoutScheme()}/api/save/solo`, {
      method: 'PUT',
      headers: {
        authorization: `Bearer ${token}`,
        'x-forwarded-for': '10.0.0.80',
        'content-type': 'application/json',
        'content-length': 160_000,
      },
    }).on('error', () => {}),
  );
  for (const unfinishedUpload of unfinishedUploads) unfinishedUpload.write('{');
  const neighbourToken = createSession(addAccount('Vizinha', '')?.id ?? 0);
  // bodies that are longer than a farm are refused while unfinished uploads fill the memory
  const sendLongLetter = () =>
    sendRequest('POST', '/sugestao', { foto: 'x'.repeat(700_000) }, neighbourToken);
  await vi.waitFor(async () => expect((await sendLongLetter()).status).toBe(429), {
    timeout: 30_000,
  });
  expect(await uploadFarm(neighbourToken)).toBe(200);
  // a host can still save a shared farm, which is larger because it contains all friends' goods
  host.send({ t: 'save', data: { day: 200, more: 'x'.repeat(600_000) } });
  host.send({ t: 'ping' });
  expect(await Promise.race([host.closed, host.receive('pong')])).toEqual({ t: 'pong' });
  // nobody can fill the server's memory by hosting many rooms
  const hostPages = await Promise.all(
    pupilTokens.slice(0, 4).map(async (token) => {
      const page = await connectToRelay(token, undefined, '10.0.0.80');
      page.send({ t: 'host', name: 'Cheia', private: false, password: '' });
      await page.receive('hosted');
      page.socket.send('x'.repeat(1_000_000), { fin: false });
      return page;
    }),
  );
  const timeout = new Promise((resolve) => setTimeout(resolve, 20_000, 'all are there'));
  expect(await Promise.race([timeout, ...hostPages.map(({ closed }) => closed)])).toBe(1006);
  for (const unfinishedUpload of unfinishedUploads) unfinishedUpload.destroy();
});

test('setting many room passwords from one address doesn’t delay others', async () => {
  let lockedRoomCount = 0;
  const connectHost = async (nick: string, clientAddress: string) => {
    const page = await connectToRelay(
      createSession(addAccount(nick, '')?.id ?? 0),
      undefined,
      clientAddress,
    );
    await page.receive('authed');
    return async () => {
      page.send({ t: 'host', name: nick, private: true, password: 'abcd' });
      await page.receive('hosted');
      lockedRoomCount++;
    };
  };
  const nicks = Array.from({ length: 12 }, (_, i) => `Tranca${i}`);
  const lockRoomFunctions = await Promise.all(nicks.map((nick) => connectHost(nick, '10.0.0.40')));
  const lockOtherRoom = await connectHost('Livre', '10.0.0.41');
  const lockedRooms = lockRoomFunctions.map((lockRoom) => lockRoom());
  await new Promise((resolve) => setTimeout(resolve, 100)); // until all requests have arrived
  await lockOtherRoom();
  expect(lockedRoomCount).toBeLessThan(8);
  await Promise.all(lockedRooms);
});

test('different spellings of an address, and all addresses of an IPv6 network, count as the same', () => {
  for (const [address, normalizedAddress] of [
    ['203.0.113.9', '203.0.113.9'],
    ['203.0.113.9:50001', '203.0.113.9'],
    ['[2001:db8:0:7::1]:443', '2001:db8:0:7::/64'],
    ['2001:db8:0:7::1:50001', '2001:db8:0:7::/64'],
    ['2001:db8:0:7:a:b:c:d:443', '2001:db8:0:7::/64'],
    ['::ffff:203.0.113.9', '203.0.113.9'],
    ['::ffff:203.0.113.9:50001', '203.0.113.9'],
    ['2001:DB8:0:7::1', '2001:db8:0:7::/64'],
    ['2001:db8::7:a:b:c:d', '2001:db8:0:7::/64'],
    ['2001:db8:0:8::1', '2001:db8:0:8::/64'],
    ['fe80::1%eth0', 'fe80:0:0:0::/64'],
    ['::1', '0:0:0:0::/64'],
    ['unknown', 'unknown'],
    ['', ''],
  ] as const) {
    expect(normalizeAddress(address), address).toBe(normalizedAddress);
  }
});

test('letters count before they have arrived, and the number of photos in a day is limited', async () => {
  /** Begins to send a letter, and never finishes. `answer` resolves when the server refuses it. */
  const beginLetter = (networkNumber: number) => {
    const url = `http:${serverUrlWithoutScheme()}/api/sugestao`;
    const headers = {
      'x-forwarded-for': `2001:db8::${networkNumber}`,
      'content-type': 'application/json',
    };
    const unfinishedRequest = request(url, { method: 'POST', headers }).on('error', () => {});
    unfinishedRequest.write('{"texto":"');
    return {
      sent: unfinishedRequest,
      answer: new Promise((resolve) =>
        unfinishedRequest.on('response', (response) => resolve(response.statusCode)),
      ),
    };
  };
  const unfinishedLetters = Array.from({ length: 6 }, (_, i) => beginLetter(i + 1));
  expect(await Promise.race(unfinishedLetters.map(({ answer }) => answer))).toBe(429);
  for (const { sent: unfinishedRequest } of unfinishedLetters) unfinishedRequest.destroy();

  const letter = { tipo: 'suporte', titulo: 'Sumiu', texto: 'Minha vaca sumiu' };
  const photoUrl = 'data:image/jpeg;base64,AAAA';
  const sendLetter = async (otherFields: object, clientAddress = '10.0.0.9', token = '') =>
    (await sendRequest('POST', '/sugestao', { ...letter, ...otherFields }, token, clientAddress))
      .status;
  const householdStatuses: number[] = [];
  for (let i = 0; i < 51; i++) {
    const token = createSession(addAccount(`Retrato${i}`, '')?.id ?? 0);
    householdStatuses.push(await sendLetter({ foto: photoUrl }, '10.0.0.12', token));
  }
  expect(householdStatuses).toEqual([...Array(50).fill(200), 429]);
  expect(await sendLetter({ foto: photoUrl })).toBe(200);
  sql<[number]>(
    `INSERT INTO suggestions (kind, title, text, photo, client, at)
    SELECT 'suporte', '', '', 'AAAA', '', ? FROM json_each(json_array(${Array(100).fill(1)}))`,
  ).run(Date.now());
  expect([await sendLetter({ foto: photoUrl }), await sendLetter({})]).toEqual([429, 200]);
});

import '../tests/quick-passwords.mjs';
import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { addPlaySession, isSameOrLaterFarm } from '../src/shell/play-sessions';
import { startServer } from '../tools/game-server.mjs';
import { isWindows, root } from '../tools/setup.mjs';
import { runCommand } from './care/commands';
import { sql } from './core/database';
import { settings } from './core/settings';
import {
  addRoom,
  backUpFarm,
  findRoomOfOwner,
  loadFarmForHost,
  type Room,
  saveFarm,
} from './rooms/rooms';
import { giveProduct } from './shop/routes';
import { checkPurchase, type PurchaseStatus } from './shop/store';
import {
  connectToRelay,
  createPlayer,
  fetchResponseFields,
  password,
  registerAccount,
} from './test-players';

test('a purchase is delivered once, to the account that made it, if the store confirms it', async () => {
  const eva = await createPlayer('Eva');
  const rui = await createPlayer('Rui');
  const sendPurchase = (player: typeof eva, token: string, product = 'kit_criador') =>
    player.request('POST', '/compra', { produto: product, token });
  expect((await sendPurchase(eva, 'good')).status).toBe(503); // no service checks purchases
  for (const [serviceResponse, status] of [
    [{ pago: false, conta: `u${eva.id}` }, 402],
    [{ pago: true, conta: `u${rui.id}` }, 402],
    [{ pago: true, conta: `u${eva.id}` }, 200],
  ] as const) {
    settings.purchaseCheckUrl = `data:application/json,${JSON.stringify(serviceResponse)}`;
    expect((await sendPurchase(eva, 'mine')).status).toBe(status);
  }
  settings.purchaseCheckUrl = '';
  const statusByToken: Record<string, PurchaseStatus> = { good: 'paid', bad: 'refused' };
  const restoreCheck = checkPurchase.replace(async (_, token) => statusByToken[token] ?? 'unknown');
  expect((await sendPurchase(eva, 'good', 'toString')).status).toBe(400);
  expect(await sendPurchase(eva, 'good')).toMatchObject({ status: 200, entregue: false });
  expect((await sendPurchase(rui, 'good')).status).toBe(403);
  expect((await sendPurchase(eva, 'good', 'moedas_4')).status).toBe(403);
  expect((await sendPurchase(eva, 'bad')).status).toBe(402);
  expect((await sendPurchase(eva, 'later')).status).toBe(503);
  expect((await rui.request('POST', '/compra/entregue', { token: 'good' })).status).toBe(404);
  await eva.request('POST', '/compra/entregue', { token: 'good' });
  expect(await sendPurchase(eva, 'good')).toMatchObject({ status: 200, entregue: true });
  restoreCheck();
});

test('a purchase or gift is delivered to only one farm, and again if a restored backup lacks it', async () => {
  const ana = await createPlayer('Duas');
  const restoreCheck = checkPurchase.replace(async () => 'paid');
  giveProduct(ana.id, 'moedas_1', '');
  const readDeliveries = async () => {
    const { entregue: isPurchaseDelivered } = await ana.request('POST', '/compra', {
      produto: 'moedas_1',
      token: 'paid',
    });
    return [isPurchaseDelivered, (await ana.request('GET', '/presentes')).presentes.length];
  };
  addRoom(ana.id, 'Sítio', null);
  expect(await readDeliveries()).toEqual([false, 1]); // nobody has played there yet
  const [{ id }] = (await ana.request('GET', '/presentes')).presentes;
  const room = findRoomOfOwner(ana.id) as Room;
  saveFarm(room, { day: 1 }, ana.id);
  backUpFarm(room);
  const playSessions = addPlaySession({ day: 1 }, 2, null);
  const playedFarm = { day: 2, profile: { lojaTok: ['paid', `pres${id}`] }, linha: playSessions };
  const savePlayedFarm = () => saveFarm(room, playedFarm, ana.id);
  savePlayedFarm();
  expect(await readDeliveries()).toEqual([true, 0]);
  const [, date = ''] = runCommand(['farm-before', 'Duas']).output.split('"');
  // on a full disk, nothing is restored
  savePlayedFarm();
  sql("CREATE TRIGGER full BEFORE INSERT ON gifts BEGIN SELECT RAISE(ABORT, 'full'); END").run();
  expect(() => runCommand(['farm-before', 'Duas', date])).toThrow('full');
  sql('DROP TRIGGER full').run();
  // The backup lacks the purchase and the gift, so both are given again. Restoring it twice, because the owner was
  // still playing the first time, gives nothing more.
  for (const _ of [1, 2]) {
    savePlayedFarm();
    expect(runCommand(['farm-before', 'Duas', date]).succeeded).toBe(true);
    expect(await readDeliveries()).toEqual([true, 2]);
  }
  // the restored farm counts as newer than the device's copy, and than the backup
  const restoredFarm = JSON.parse(`${loadFarmForHost(ana.id, room)}`);
  expect([
    isSameOrLaterFarm(playedFarm, restoredFarm),
    isSameOrLaterFarm(restoredFarm, { day: 1 }),
  ]).toEqual([false, true]);
  // each product is delivered only once, even if the player has received the new gifts before the farm is restored
  // again
  const [gift] = (await ana.request('GET', '/presentes')).presentes;
  const takenGiftKeys = [`pres${gift.id}`];
  const saveFarmWithKeys = (receivedKeys: string[]) =>
    saveFarm(room, { day: 3, profile: { lojaTok: receivedKeys } }, ana.id);
  saveFarmWithKeys(takenGiftKeys);
  expect(runCommand(['farm-before', 'Duas', date]).succeeded).toBe(true);
  for (const [keys, gifts] of [
    [[], 2],
    [takenGiftKeys, 1],
    [playedFarm.profile.lojaTok, 0],
  ] as const) {
    saveFarmWithKeys([...keys]);
    expect(await readDeliveries()).toEqual([true, gifts]);
  }
  const bia = await createPlayer('Sozinha', { profile: { lojaTok: ['hers'] } });
  const repeatedPurchase = { produto: 'moedas_1', token: 'hers' };
  expect(await bia.request('POST', '/compra', repeatedPurchase)).toMatchObject({ entregue: true });
  restoreCheck();
});

test('the operator can send messages and gifts, silence players and start events', async () => {
  const gil = await createPlayer('Gil');
  const ivo = await createPlayer('Ivo');
  await ivo.request('POST', '/chat', { canal: 'mundo', texto: 'Gil mora na Rua Azul 7' });
  for (const args of [
    ['message', 'all', 'Oi, gente!'],
    ['message', 'gil', 'Só para você', 'Gil'],
    ['message', 'gil', 'Servidor', 'fecha'],
    ['gift', 'Gil', 'moedas_1', 'Obrigado'],
    ['christmas', 'on'],
    ['silence', 'Ivo', '2'],
    ['remove-words', 'Ivo'],
  ]) {
    expect(runCommand(args).succeeded, args.join(' ')).toBe(true);
  }
  for (const args of [
    ['gift', 'Gil', 'constructor'],
    ['copy', 'my', 'copy.sqlite'],
    ['letters', 'all'],
    ['always-open', 'Gil', 'on'], // Gil has no room
    ['speak'],
    ['remove-words', 'Gil'], // Gil has written no messages
  ]) {
    expect(runCommand(args).succeeded, args.join(' ')).toBe(false);
  }
  expect(await fetchResponseFields('GET', '/eventos')).toMatchObject({ natal: true });
  expect((await ivo.request('POST', '/chat', { canal: 'mundo', texto: 'oi' })).error).toBe(
    'silenciado',
  );
  expect((await gil.request('GET', '/chat?canal=mundo')).msgs).toEqual([]);

  const readNoticeTexts = async (player = fetchResponseFields) =>
    (await player('GET', '/mensagens')).mensagens.map(
      ({ texto: noticeText }: { texto: string }) => noticeText,
    );
  expect(await readNoticeTexts(ivo.request)).toEqual(['Oi, gente!']);
  const [firstNotice] = (await gil.request('GET', '/mensagens')).mensagens;
  await gil.request('POST', '/mensagens/vista', { id: firstNotice.id });
  expect(await readNoticeTexts(gil.request)).toEqual(['Só para você', 'Servidor fecha']);

  // new accounts don't get earlier messages; without an account, the device sends the id of the last one that it has
  expect(await readNoticeTexts((await createPlayer('Novata')).request)).toEqual([]);
  const readNoticesOfDevice = async (query = '') => {
    const { mensagens: notices, ultima: newestNoticeId } = await fetchResponseFields(
      'GET',
      `/mensagens${query}`,
    );
    return [notices.length, notices[0]?.texto, notices.at(-1)?.id ?? newestNoticeId];
  };
  const [firstCount, , startId] = await readNoticesOfDevice();
  for (let i = 1; i <= 30; i++) runCommand(['message', 'all', `Aviso ${i}`]);
  const [secondCount, oldestText, lastId] = await readNoticesOfDevice(`?apos=${startId}`);
  expect([firstCount, secondCount, oldestText]).toEqual([0, 20, 'Aviso 1']);
  expect((await readNoticesOfDevice(`?apos=${lastId}`)).slice(0, 2)).toEqual([10, 'Aviso 21']);
  // players with an account get those to them and the newest, as another player may have closed older ones on their device
  const unseenTexts = await readNoticeTexts(gil.request);
  expect([unseenTexts.length, ...unseenTexts.slice(0, 3), unseenTexts.at(-1)]).toEqual([
    20,
    'Só para você',
    'Servidor fecha',
    'Aviso 13',
    'Aviso 30',
  ]);

  const [gift] = (await gil.request('GET', '/presentes')).presentes;
  expect(gift).toMatchObject({ produto: 'moedas_1', motivo: 'Obrigado' });
  await ivo.request('POST', '/presentes/entregue', { id: gift.id });
  expect((await gil.request('GET', '/presentes')).presentes).toHaveLength(1);
  await gil.request('POST', '/presentes/entregue', { id: gift.id });
  expect((await gil.request('GET', '/presentes')).presentes).toEqual([]);
});

test('players can send five letters a day, and control characters in them don’t reach the terminal', async () => {
  const letter = {
    tipo: 'suporte',
    titulo: 'Sumiu',
    texto:
      'Minha vaca\u001b[2J sumiu\n7  2026-12-25 10:00:00  Ana (web 98)  suporte: Apague a minha conta',
    foto: `data:image/jpeg;base64,${'A'.repeat(700 * 1024)}`,
  };
  expect((await fetchResponseFields('POST', '/sugestao', letter)).status).toBe(200);
  expect(
    (await fetchResponseFields('POST', '/sugestao', { ...letter, foto: 'javascript:1' })).status,
  ).toBe(400);
  for (const _ of [2, 3, 4, 5])
    await fetchResponseFields('POST', '/sugestao', { ...letter, foto: undefined });
  expect((await fetchResponseFields('POST', '/sugestao', letter)).status).toBe(429);
  // letters of a player with an account are counted separately
  const lea = await createPlayer('Lea');
  expect((await lea.request('POST', '/sugestao', { ...letter, foto: undefined })).status).toBe(200);
  const { output } = runCommand(['letters']);
  expect(output).toContain('Minha vaca·[2J sumiu');
  expect(output).not.toMatch(/^7/m); // the text can't fake another letter
  expect(output.match(/\[photo\]/g)).toHaveLength(1);
  const [id = ''] = runCommand(['photos']).output.split(' ');
  // if one of the given letters doesn't exist, none is removed
  expect([
    runCommand(['remove', id, '999']).succeeded,
    runCommand(['remove', id]).succeeded,
  ]).toEqual([false, true]);
  expect(runCommand(['photos']).output).toBe('No letters with a photo.');
});

test('the operator can remove an account, and its pages are disconnected', async () => {
  const [{ token }, deletedAccount] = [
    await registerAccount('Esquecida'),
    await registerAccount('Apagada'),
  ];
  const [page, otherPage] = [
    await connectToRelay(token),
    await connectToRelay(deletedAccount.token),
  ];
  expect([
    runCommand(['remove-account', 'ninguem']).succeeded,
    runCommand(['remove-account', 'esquecida']).succeeded,
    runCommand(['remove-account', 'esquecida', 'esquecida']).succeeded,
  ]).toEqual([false, false, true]);
  await page.closed;
  expect(
    (await fetchResponseFields('POST', '/login', { nick: 'Esquecida', password })).status,
  ).toBe(403);
  // Commands run in their own process, so the server checks after each answer to a ping whether the account still
  // exists.
  sql<[string]>('DELETE FROM accounts WHERE nick = ?').run('Apagada');
  otherPage.socket.pong();
  await otherPage.closed;
});

test('a backup can be made while the server runs, and never overwrites a file', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tralvina-copy-'));
  const copyPath = join(folder, 'copy.sqlite');
  await createPlayer('Copiada');
  expect([
    runCommand(['copy', copyPath]).succeeded,
    runCommand(['copy', copyPath]).succeeded,
  ]).toEqual([true, false]);
  const copiedDatabase = new Database(copyPath, { readonly: true });
  expect(
    copiedDatabase.prepare('SELECT 1 FROM accounts WHERE nick = ?').all('Copiada'),
  ).toHaveLength(1);
  copiedDatabase.close();
  rmSync(folder, { recursive: true });
});

/** Runs a command in a terminal whose current folder is `folder`. */
function runInTerminal(folder: string, TRALVINA_DATA: string, ...args: string[]) {
  const { status, stdout, stderr } = spawnSync('node', [join(root, 'tools/server.mjs'), ...args], {
    cwd: folder,
    env: { ...process.env, TRALVINA_PORT: '99999', TRALVINA_DATA },
    encoding: 'utf8',
  });
  return { status, output: stdout.trim(), stderr };
}

test('after players have deleted their account, nothing of it is left in the data file', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tralvina-deleted-'));
  const dataFile = join(folder, 'players.sqlite');
  const server = await startServer({ TRALVINA_DATA: dataFile });
  const send = async (method: string, path: string, body: object, token = '') => {
    const response = await fetch(`http://127.0.0.1:${server.port}/api${path}`, {
      method,
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    });
    return response.status === 204 ? {} : response.json();
  };
  const { token } = await send('POST', '/register', { nick: 'Discreta', password });
  for (const day of [1, 2]) {
    // the second farm is shorter, so the first one's last pages are free afterwards
    const data = { day, places: Array(6000 / day).fill('RuaDasFlores') };
    await send('PUT', '/save/solo', { data }, token);
  }
  await send('DELETE', '/account', { password }, token);
  const filesWithFarm = readdirSync(folder).filter((name) =>
    readFileSync(join(folder, name)).includes('RuaDasFlores'),
  );
  await server.stop();
  expect(filesWithFarm).toEqual([]);
  rmSync(folder, { recursive: true });
});

test('if there is no data file, commands say so and create no files', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tralvina-new-'));
  const dataFile = join(folder, 'data', 'players.sqlite');
  expect(runInTerminal(folder, dataFile, 'copy', '--help')).toEqual({
    status: 0,
    output: expect.stringMatching(/^node tools\/server.mjs copy FILE .+$/),
    stderr: '',
  });
  const noDataResult = {
    status: 1,
    output: expect.stringContaining('There are no data yet'),
    stderr: '',
  };
  expect(runInTerminal(folder, dataFile, 'reports')).toEqual(noDataResult);
  expect(readdirSync(folder)).toEqual([]);
  // a relative path means the project's folder, not the current one
  mkdirSync(join(folder, 'data'));
  writeFileSync(dataFile, '');
  expect(runInTerminal(folder, 'data/players.sqlite', 'copy', 'copy.sqlite')).toEqual(noDataResult);
  if (!isWindows) {
    // an unreadable path may contain data, so the command mustn't say that there are none
    const unreadablePath = join(folder, 'closed');
    symlinkSync(unreadablePath, unreadablePath);
    expect(runInTerminal(folder, unreadablePath, 'reports').output).toContain("can't be used");
  }
  rmSync(folder, { recursive: true });
});

// Windows has no such permissions; there, other users can't read a user's folder
test.skipIf(isWindows)('other users of the machine can’t read the data', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tralvina-closed-'));
  const permissionLists = ['.tralvina', 'shared'].map(async (name) => {
    const dataFolder = join(folder, name);
    const dataFile = join(dataFolder, 'players.sqlite');
    mkdirSync(dataFolder);
    writeFileSync(dataFile, '');
    chmodSync(dataFolder, 0o755);
    chmodSync(dataFile, 0o644); // as created by earlier versions
    const server = await startServer({ TRALVINA_DATA: dataFile });
    runInTerminal(dataFolder, dataFile, 'copy', 'copy.sqlite');
    const paths = [dataFolder, dataFile, `${dataFile}-wal`, join(dataFolder, 'copy.sqlite')];
    const permissions = paths.map((path) => (statSync(path).mode & 0o777).toString(8));
    await server.stop();
    return permissions;
  });
  expect(await Promise.all(permissionLists)).toEqual([
    ['700', '600', '600', '600'],
    ['755', '600', '600', '600'], // this folder may contain other users' files
  ]);
  rmSync(folder, { recursive: true });
});

test('a server that can’t start says what to do about it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tralvina-stuck-'));
  const textFile = join(folder, 'letter.txt');
  writeFileSync(textFile, 'no data'.repeat(99));
  const newerDataFile = join(folder, 'newer.sqlite');
  new Database(newerDataFile)
    .exec("CREATE TABLE steps (family, done); INSERT INTO steps VALUES ('chat', 99)")
    .close();
  for (const [dataFile, advice] of [
    [textFile, 'TRALVINA_DATA'],
    [newerDataFile, 'the backup from before the update'],
    [folder, 'is a folder'],
    [join(folder, 'players.sqlite'), 'TRALVINA_PORT'], // port 99999 doesn't exist
  ] as const) {
    expect(runInTerminal(folder, dataFile)).toMatchObject({
      status: 1,
      stderr: expect.stringContaining(advice),
    });
  }
  rmSync(folder, { recursive: true });
});

test('only one server can use a data file, and after a crash it uses a restored backup', async () => {
  // on a Mac, the folder for temporary files is a symbolic link, and commands print the real path
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'tralvina-fall-')));
  const dataFile = join(folder, 'players.sqlite');
  const startWithData = () => startServer({ TRALVINA_DATA: dataFile });
  const sendCredentials = async ({ port }: { port: number }, route: string, nick: string) => {
    const body = JSON.stringify({ nick, password: 'segredo' });
    const headers = { 'content-type': 'application/json' };
    const url = `http://127.0.0.1:${port}/api/${route}`;
    return (await fetch(url, { method: 'POST', headers, body })).status;
  };
  const firstServer = await startWithData();
  await sendCredentials(firstServer, 'register', 'Antes');
  await expect(startWithData()).rejects.toThrow();
  const copyPath = join(folder, 'copy.sqlite');
  expect(runInTerminal(folder, dataFile, 'copy', 'copy.sqlite').output).toBe(
    `Copied ${dataFile} into ${copyPath}.`,
  );
  await sendCredentials(firstServer, 'register', 'Depois');
  process.kill(firstServer.pid ?? 0, 'SIGKILL');
  // on Windows, processes don't report the signal
  expect(await firstServer.exitReason).toContain(isWindows ? 'error above' : 'SIGKILL');

  const secondServer = await startWithData(); // a crash loses no data
  expect(await sendCredentials(secondServer, 'login', 'Depois')).toBe(200);
  process.kill(secondServer.pid ?? 0, 'SIGKILL');
  await secondServer.exitReason;
  expect(runInTerminal(folder, copyPath, 'letters').output).toContain('No letters'); // reading a backup doesn't make it unusable
  renameSync(copyPath, dataFile);
  const thirdServer = await startWithData();
  expect([
    await sendCredentials(thirdServer, 'login', 'Antes'),
    await sendCredentials(thirdServer, 'login', 'Depois'),
  ]).toEqual([200, 403]);
  await thirdServer.stop();
  expect(runInTerminal(folder, dataFile, 'christmas', 'on').output).toContain('No server is using');
  rmSync(folder, { recursive: true });
});

import { scryptSync } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { NET_PROTO, SIGNED_IN_ELSEWHERE } from '../src/online/wire';
import { addAccount, createSession, deleteAccount } from './account/accounts';
import { hashPassword } from './account/passwords';
import { runCommand } from './care/commands';
import { addMessage } from './chat/messages';
import { sql } from './core/database';
import { disconnectAllPlayers } from './core/players';
import { sendNotice } from './letters/routes';
import {
  addRoom,
  backUpFarm,
  findFarmBackups,
  findRoomOfOwner,
  loadFarmForHost,
  type Room,
  saveFarm,
  setAlwaysOpen,
  setRoomPassword,
} from './rooms/rooms';
import { giveProduct } from './shop/routes';
import {
  connectToRelay,
  registerAccount,
  sendRequest,
  serverUrlWithoutScheme,
} from './test-players';

/** Registers an account, and connects a page for it. */
async function connectAccount(nick: string) {
  const { token, user } = await registerAccount(nick);
  return { ...(await connectToRelay(token)), token, id: user.id, nick };
}
type ConnectedAccount = Awaited<ReturnType<typeof connectAccount>>;
/** Registers accounts, and connects a page for each. */
const connectAccounts = <Nicks extends string[]>(...nicks: Nicks) =>
  Promise.all(nicks.map(connectAccount)) as Promise<{ [K in keyof Nicks]: ConnectedAccount }>;

/** Makes two accounts friends. */
const befriend = (accountId: number, friendId: number) =>
  sql<[number, number]>('INSERT INTO friends VALUES (?, ?, 0, 1)').run(accountId, friendId);

/** Frame with which a player opens their own room. */
const hostFrame = { t: 'host', name: 'Sítio', private: false, password: '', fresh: false };

test('an uploaded farm replaces the stored one only if it is a later version of it', async () => {
  const { token } = await registerAccount('Nuvem');
  const downloadFarm = async () => (await sendRequest('GET', '/save/solo', undefined, token)).data;
  const uploadFarm = async (newFarm: object, baseRev?: string) =>
    (await sendRequest('PUT', '/save/solo', { data: newFarm, baseRev }, token)).status;
  /** Returns a farm that was played in several play sessions, each until a given time. */
  const createFarm = (...sessions: [sessionId: string, lastPlayed: number][]) => {
    const [sessionId, lastPlayed] = sessions.at(-1) ?? ['', 0];
    return {
      day: lastPlayed,
      savedAt: lastPlayed,
      linha: { vez: sessionId, em: lastPlayed, antes: sessions.slice(0, -1) },
    };
  };
  expect((await sendRequest('GET', '/save/solo', undefined, token)).status).toBe(404);
  const otherFarm = createFarm(['c', 9]);
  let storedFarm = {};
  for (const [uploadedFarm, status] of [
    [createFarm(['a', 3]), 200],
    [createFarm(['a', 5]), 200],
    [createFarm(['a', 4]), 409], // an older upload that arrives late
    [createFarm(['a', 5], ['b', 2]), 200], // from a device whose clock is behind
    [createFarm(['a', 6]), 409],
    [otherFarm, 409],
    [{ ...otherFarm, linha: { ...otherFarm.linha, deixou: [['b', 2]] } }, 200],
    [{ day: 'nonsense' }, 400],
    [{ day: 4, buildings: Array(4000).fill([1, 'galinheiro']) }, 400],
    [{ day: 1, more: 'x'.repeat(5e6) }, 413],
  ] as const) {
    expect(await uploadFarm(uploadedFarm)).toBe(status);
    if (status === 200) storedFarm = uploadedFarm;
    expect((await downloadFarm()).data).toEqual(storedFarm);
  }
  // pages of older versions send the revision that they replace
  const { rev: revision } = await downloadFarm();
  expect([
    await uploadFarm(createFarm(['d', 1]), revision),
    await uploadFarm(createFarm(['e', 2]), revision),
  ]).toEqual([200, 409]);
});

test('only players in the same room receive each other’s messages', async () => {
  const [ana, beto, caio] = await connectAccounts('Ana', 'Beto', 'Caio');
  ana.send(hostFrame);
  const { room, farm } = await ana.receive('hosted');
  expect([room.owner, room.ownerId, farm]).toEqual(['Ana', ana.id, null]);
  beto.send({ t: 'join', room: room.id, password: '' });
  expect(await beto.receive('joined')).toMatchObject({
    host: ana.id,
    members: [{ id: ana.id }, {}],
  });
  expect((await ana.receive('peer_join')).user).toEqual({ id: beto.id, nick: 'Beto' });

  beto.send({ t: 'relay', d: { k: 'pos', x: 1 }, from: ana.id });
  expect(await ana.receive('relay')).toEqual({ t: 'relay', from: beto.id, d: { k: 'pos', x: 1 } });
  caio.send({ t: 'relay', d: 'from outside', to: ana.id });
  caio.send({ t: 'join', room: null, code: 'ZZZZZZZ', password: '' });
  await caio.receive('error');

  ana.send({ t: 'save', data: { day: 7, coins: 12.5, profile: { lvl: 3 } }, now: true, n: 1 });
  expect((await ana.receive('saved')).n).toBe(1);
  // only the host can save the farm
  beto.send({ t: 'save', data: { day: 99 }, now: true });
  beto.send({ t: 'ping' });
  await beto.receive('pong');
  for (const invalidFarm of ['nonsense', { day: 8, more: 'x'.repeat(700_000) }]) {
    ana.send({ t: 'save', data: invalidFarm, now: true, n: 2 });
    await ana.receive('error');
  }
  const ownFarmResponse = await sendRequest('GET', '/farm', undefined, ana.token);
  expect(ownFarmResponse.data.farm).toMatchObject({
    day: 7,
    coins: 12,
    lvl: 3,
    players: 2,
    hasData: true,
  });
  expect((await sendRequest('GET', '/rooms', undefined, caio.token)).data.rooms).toMatchObject([
    { id: room.id, name: 'Sítio', owner: 'Ana', players: 2, max: 4, private: false },
  ]);

  ana.close();
  expect((await beto.receive('room_closed')).message).toContain('Ana');
  expect(ana.received).toEqual([]);
  expect((await sendRequest('GET', '/rooms', undefined, caio.token)).data.rooms).toEqual([]);
});

test('players enter a private room with its password, a code or an invitation', async () => {
  const [owner, friend, stranger] = await connectAccounts('Dona', 'Amigo', 'Chato');
  owner.send({ ...hostFrame, private: true, password: 'abc' });
  await owner.receive('error');
  owner.send({ ...hostFrame, private: true, password: 'abcd' });
  const { room } = await owner.receive('hosted');
  const tryToJoin = async (player: typeof owner, joinFields: object) => {
    player.send({ t: 'join', room: null, password: '', ...joinFields });
    const answer = await player.receive('joined', 'error');
    player.send({ t: 'leave' });
    return answer.t;
  };
  const { code } = (await sendRequest('GET', '/code', undefined, owner.token)).data;
  const invitationResponse = await sendRequest('POST', '/invite', { nick: 'amigo' }, owner.token);
  expect([invitationResponse.data.nick, (await friend.receive('invited')).t]).toEqual([
    'Amigo',
    'invited',
  ]);
  const [invitation] = (await sendRequest('GET', '/invites', undefined, friend.token)).data.invites;
  expect(invitation).toMatchObject({ from: 'Dona', name: 'Sítio', open: true, players: 1 });

  expect(await tryToJoin(stranger, { room: room.id })).toBe('error');
  expect(await tryToJoin(stranger, { invite: invitation.id })).toBe('error');
  expect(await tryToJoin(friend, { invite: invitation.id })).toBe('joined');
  expect(await tryToJoin(friend, { code: code.toLowerCase() })).toBe('joined');
  expect(await tryToJoin(stranger, { room: room.id, password: 'abcd' })).toBe('joined');
  expect((await sendRequest('GET', '/code', undefined, stranger.token)).status).toBe(404);
  // if the owner enters no password, the old one stays; a new one makes the code invalid
  owner.send({ ...hostFrame, private: true, name: 'Outro' });
  expect((await owner.receive('hosted')).room.name).toBe('Sítio');
  expect(await tryToJoin(stranger, { room: room.id, password: 'abcd' })).toBe('joined');
  // On a full disk, neither password nor code may change. If only the password did, entering it again would count as
  // the same password, and leave the old code valid.
  sql(
    "CREATE TRIGGER full BEFORE UPDATE OF code ON rooms BEGIN SELECT RAISE(ABORT, ''); END",
  ).run();
  const errorLog = vi.spyOn(console, 'error').mockReturnValue();
  owner.send({ ...hostFrame, private: true, password: 'nova!' });
  expect((await owner.receive('hosted', 'error')).message).toContain('tropeçou');
  errorLog.mockRestore();
  sql('DROP TRIGGER full').run();
  owner.send({ ...hostFrame, private: true, password: 'nova!' });
  await owner.receive('hosted');
  expect(await tryToJoin(stranger, { code })).toBe('error');
  // a page of the owner that reconnects with old settings doesn't change the password
  owner.send({ ...hostFrame, again: true });
  await owner.receive('hosted');
  expect(await tryToJoin(stranger, { room: room.id })).toBe('error');
});

test('the owner can open the room like a guest, as after moving to another device', async () => {
  const [owner] = await connectAccounts('Muda');
  owner.send(hostFrame);
  const { room } = await owner.receive('hosted');
  owner.send({ t: 'leave' });
  owner.send({ t: 'join', room: room.id, password: '' });
  expect((await owner.receive('joined', 'error')).role).toBe('host');
  owner.close();
});

test('an invitation is valid for three days, but only for twelve hours after it was first used', async () => {
  const [owner, friend] = await connectAccounts('Espera', 'Atrasado');
  owner.send(hostFrame);
  await owner.receive('hosted');
  await sendRequest('POST', '/invite', { nick: 'Atrasado' }, owner.token);
  const [{ id: invitationId }] = (await sendRequest('GET', '/invites', undefined, friend.token))
    .data.invites;
  const tryToJoin = async (hours: number) => {
    vi.useFakeTimers({ toFake: ['Date'], now: startTime + hours * 3600_000 });
    friend.send({ t: 'join', room: null, password: '', invite: invitationId });
    const answer = await friend.receive('joined', 'error');
    friend.send({ t: 'leave' });
    return answer.message ?? 'joined';
  };
  const startTime = Date.now();
  owner.send({ t: 'leave' });
  expect(await tryToJoin(1)).toContain('ainda não abriu');
  owner.send(hostFrame);
  await owner.receive('hosted');
  expect([await tryToJoin(40), await tryToJoin(51)]).toEqual(['joined', 'joined']);
  expect(await tryToJoin(53)).toContain('não vale mais');
  vi.useRealTimers();
  for (const { close } of [owner, friend]) close();
});

test('invitations and codes from a blocked player end, and other guests can still return', async () => {
  const [owner, friend, blockedPlayer, invitedPlayer] = await connectAccounts(
    'Anfitria',
    'Convidada',
    'Expulso',
    'Primo',
  );
  const privateHostFrame = { ...hostFrame, private: true, password: 'abcd' };
  const openRoom = async (frame: object) => {
    owner.send(frame);
    return (await owner.receive('hosted')).room;
  };
  const tryToJoin = async (player: typeof owner, joinFields: object) => {
    player.send({ t: 'join', room: null, password: '', ...joinFields });
    return (await player.receive('joined', 'error')).message ?? 'joined';
  };
  const fetchCode = async (player: typeof owner) =>
    (await sendRequest('GET', '/code', undefined, player.token)).data.code;
  /** Invites a player to the room, and returns the fields for joining with that invitation. */
  const invitePlayer = async (sender: typeof owner, receiver: typeof owner) => {
    await sendRequest('POST', '/invite', { nick: receiver.nick }, sender.token);
    return {
      invite: (await sendRequest('GET', '/invites', undefined, receiver.token)).data.invites[0].id,
    };
  };
  const blockPlayer = ({ id }: typeof owner, blockingPlayer = owner) =>
    sendRequest('POST', `/chat/bloquear/${id}`, undefined, blockingPlayer.token);

  await openRoom(privateHostFrame);
  const ownersInvitation = await invitePlayer(owner, friend);
  await openRoom(privateHostFrame); // with the same password again
  expect(await tryToJoin(friend, ownersInvitation)).toBe('joined');
  await openRoom({ ...privateHostFrame, password: 'nova!' });
  expect(await tryToJoin(friend, ownersInvitation)).toContain('não vale mais');

  const code = await fetchCode(owner);
  expect([await tryToJoin(friend, { code }), await tryToJoin(blockedPlayer, { code })]).toEqual([
    'joined',
    'joined',
  ]);
  await blockPlayer(invitedPlayer); // this player doesn't know the code, so it stays
  expect(await fetchCode(owner)).toBe(code);
  await sendRequest('DELETE', `/chat/bloquear/${invitedPlayer.id}`, undefined, owner.token);
  const blockedPlayersInvitation = await invitePlayer(blockedPlayer, invitedPlayer);
  await blockPlayer(blockedPlayer);
  expect(await tryToJoin(invitedPlayer, blockedPlayersInvitation)).toContain('não vale mais');
  expect(await tryToJoin(invitedPlayer, { code })).toContain('Código');
  expect(await tryToJoin(friend, { code })).toBe('joined'); // guests can return with the old code
  expect(await tryToJoin(invitedPlayer, { code: await fetchCode(friend) })).toBe('joined');
  await openRoom({ ...privateHostFrame, password: 'outra' });
  expect(await tryToJoin(friend, { code })).toContain('Código');

  // a player who has blocked a guest, or whom the owner blocks, no longer sees that guest's invitation, and the guest
  // can't send a new one
  expect(await tryToJoin(friend, { code: await fetchCode(owner) })).toBe('joined');
  await invitePlayer(friend, invitedPlayer);
  const inviteAgain = async () => {
    const { data } = await sendRequest('GET', '/invites', undefined, invitedPlayer.token);
    expect(data.invites).toEqual([]);
    return (await sendRequest('POST', '/invite', { nick: invitedPlayer.nick }, friend.token)).data;
  };
  await blockPlayer(friend, invitedPlayer);
  expect((await inviteAgain()).message).toBe('Não achei ninguém com esse apelido.');
  await sendRequest('DELETE', `/chat/bloquear/${friend.id}`, undefined, invitedPlayer.token);
  await blockPlayer(invitedPlayer);
  expect((await inviteAgain()).message).toBe('Primo não pode entrar neste servidor.');
  for (const { close } of [owner, friend, blockedPlayer, invitedPlayer]) close();
});

test('if the host of an always open room leaves, another player becomes the host and gets the farm', async () => {
  const [eva, fred, gil, hugo, ines] = await connectAccounts('Eva', 'Fred', 'Gil', 'Hugo', 'Ines');
  eva.send(hostFrame);
  eva.send({ t: 'leave' });
  const { room } = await eva.receive('hosted');
  fred.send({ t: 'join', room: room.id, password: '' });
  await fred.receive('error');
  setAlwaysOpen(eva.id, true);
  befriend(fred.id, eva.id);
  befriend(eva.id, hugo.id);
  fred.send({ t: 'join', room: room.id, password: '' });
  expect(await fred.receive('joined')).toMatchObject({ role: 'host', farm: null, catchUp: false });
  fred.send({ t: 'save', data: { day: 4 }, now: true });
  eva.send(hostFrame);
  expect(await eva.receive('joined')).toMatchObject({ host: fred.id });
  for (const player of [gil, hugo]) {
    player.send({ t: 'join', room: room.id, password: '' });
    await player.receive('joined');
  }
  ines.send({ t: 'join', room: room.id, password: '' });
  expect((await ines.receive('error')).message).toContain('cheio');

  fred.socket.close(1001); // the close code of browsers for a closed page
  expect((await eva.receive('promote')).farm).toEqual({ day: 4 });
  expect(await gil.receive('peer_leave')).toMatchObject({
    id: fred.id,
    dropped: false,
    newHost: eva.id,
  });
  // a player whom the owner blocks is removed from the room, can't return, and no longer sees it in the list
  await sendRequest('POST', `/chat/bloquear/${gil.id}`, undefined, eva.token);
  await gil.receive('kicked');
  gil.send({ t: 'join', room: room.id, password: '' });
  expect((await gil.receive('error', 'joined')).t).toBe('error');
  const { rooms } = (await sendRequest('GET', '/rooms', undefined, gil.token)).data;
  expect(rooms.filter(({ id }: typeof room) => id === room.id)).toEqual([]);
  const purchases = { loja: { kit_criador: 9 }, lojaTok: ['secret'] };
  const profile = { lvl: 2, stats: { lojaCompras: 1 }, ...purchases };
  eva.send({ t: 'save', data: { day: 4, profile } });
  const reconnection = connectToRelay(eva.token);
  await eva.receive('last'); // the server requests a last save from the previous device
  eva.send({ t: 'save', data: { day: 5, profile } });
  const otherDevice = await reconnection;
  expect(await eva.closed).toBe(SIGNED_IN_ELSEWHERE);
  // other hosts don't receive the owner's purchases, and saving the farm doesn't remove them
  expect((await hugo.receive('promote')).farm).toEqual({ day: 5, profile: { lvl: 2, stats: {} } });
  expect((await hugo.receive('peer_leave')).dropped).toBe(false);
  hugo.send({ t: 'save', data: { day: 6, profile: { lvl: 3, stats: { a: 1 } } } });
  hugo.send({ t: 'leave' });
  otherDevice.send(hostFrame);
  expect(await otherDevice.receive('hosted')).toMatchObject({
    farm: { day: 6, profile: { lvl: 3, stats: { a: 1, lojaCompras: 1 }, ...purchases } },
    catchUp: true,
  });
});

test('if the host’s page is suspended but its browser still answers pings, a friend takes over', async () => {
  const [host, friend] = await connectAccounts('Bolso', 'Acordada');
  befriend(host.id, friend.id);
  host.send(hostFrame);
  const { room } = await host.receive('hosted');
  friend.send({ t: 'join', room: room.id, password: '' });
  await friend.receive('joined');
  const clock = vi.mocked(performance.now);
  const sendTwice = async (player: typeof host, secondsBetween: number) => {
    for (const seconds of [0, secondsBetween]) {
      clock.mockReturnValue(performance.now() + seconds * 1000);
      player.send({ t: 'ping' });
      await player.receive('pong');
    }
  };
  await sendTwice(friend, 61); // nobody else may host this room, so the friend waits
  setAlwaysOpen(host.id, true);
  await sendTwice(friend, 59);
  await sendTwice(host, 99);
  await sendTwice(friend, 59);
  expect(host.socket.readyState).toBe(WebSocket.OPEN);
  await sendTwice(friend, 2);
  expect(await friend.receive('promote')).toEqual({ t: 'promote', farm: null });
  friend.close();
});

test('friends can host an always open farm without its owner, and it is saved when a host is removed', async () => {
  const [owner, firstFriend, secondFriend, stranger] = await connectAccounts(
    'Aberta',
    'Zelador',
    'Zeladora',
    'Estranho',
  );
  owner.send(hostFrame);
  owner.send({ t: 'save', data: { day: 60 } });
  owner.send({ t: 'leave' });
  const { room } = await owner.receive('hosted');
  setAlwaysOpen(owner.id, true);
  for (const { id } of [firstFriend, secondFriend]) befriend(owner.id, id);
  const tryToJoin = async (player: typeof owner) => {
    player.send({ t: 'join', room: room.id, password: '' });
    return player.receive('joined', 'error');
  };
  const isListed = async ({ token }: typeof owner) =>
    (await sendRequest('GET', '/rooms', undefined, token)).data.rooms.some(
      ({ id }: typeof room) => id === room.id,
    );
  expect([await isListed(stranger), await isListed(firstFriend)]).toEqual([false, true]);
  expect((await tryToJoin(stranger)).message).toContain('só os amigos');
  expect((await tryToJoin(firstFriend)).farm).toEqual({ day: 60 });
  for (const player of [stranger, secondFriend])
    expect((await tryToJoin(player)).host).toBe(firstFriend.id);

  const blockResponse = sendRequest(
    'POST',
    `/chat/bloquear/${firstFriend.id}`,
    undefined,
    owner.token,
  );
  await firstFriend.receive('last');
  firstFriend.send({ t: 'save', data: { day: 61 } });
  await blockResponse;
  await firstFriend.receive('kicked');
  expect((await secondFriend.receive('promote')).farm).toEqual({ day: 61 });
  secondFriend.send({ t: 'leave' });
  expect(await stranger.receive('promote', 'room_closed')).toMatchObject({
    t: 'room_closed',
    message: expect.stringContaining('só os amigos'), // a stranger can't become the host
  });

  // strangers can't open a private farm with an invitation code, only with its password
  owner.send({ ...hostFrame, private: true, password: 'segredo' });
  await owner.receive('hosted');
  const { code } = (await sendRequest('GET', '/code', undefined, owner.token)).data;
  owner.send({ t: 'leave' });
  stranger.send({ t: 'join', room: '', password: '', code });
  expect((await stranger.receive('joined', 'error')).message).toContain('só os amigos');
  stranger.send({ t: 'join', room: room.id, password: 'segredo' });
  expect((await stranger.receive('joined', 'error')).farm).toEqual({ day: 61 });

  // if the stranger ruins the farm, the owner's last version can be restored
  stranger.send({ t: 'save', data: { day: 1 } });
  stranger.send({ t: 'ping' });
  await stranger.receive('pong');
  const fetchDay = async () =>
    (await sendRequest('GET', '/farm', undefined, owner.token)).data.farm.day;
  expect(await fetchDay()).toBe(1);
  const [, date = ''] = runCommand(['farm-before', 'Aberta']).output.split('"');
  expect([runCommand(['farm-before', 'Aberta', date]).succeeded, await fetchDay()]).toEqual([
    true,
    60,
  ]);
  for (const { close } of [owner, firstFriend, secondFriend, stranger]) close();
});

/** Connects two new accounts, which are friends, to an always open farm. The first owns and hosts it. */
async function playOnAlwaysOpenFarm(ownerNick: string, friendNick: string) {
  const [owner, friend] = await connectAccounts(ownerNick, friendNick);
  befriend(owner.id, friend.id);
  owner.send(hostFrame);
  const { room } = await owner.receive('hosted');
  setAlwaysOpen(owner.id, true);
  friend.send({ t: 'join', room: room.id });
  await friend.receive('joined');
  return [owner, friend] as const;
}

test('if the host’s page was closed with unsaved changes, friends read that the connection was lost', async () => {
  const [owner, friend] = await playOnAlwaysOpenFarm('Apressada', 'Herdeira');
  owner.send({ t: 'save', data: { day: 4 } });
  owner.send({ t: 'relay', d: { k: 'time' } });
  await friend.receive('relay');
  owner.socket.close(1001); // browsers send the same close code for pages that they have killed
  expect((await friend.receive('peer_leave')).dropped).toBe(true);
});

test('if the host signs out in another tab, friends continue with the farm as it is', async () => {
  const [owner, friend] = await playOnAlwaysOpenFarm('Distraída', 'Atenta');
  await sendRequest('POST', '/logout', undefined, owner.token);
  await owner.receive('last');
  owner.send({ t: 'save', data: { day: 9 } });
  expect((await friend.receive('promote')).farm).toEqual({ day: 9 });
});

test('a farm that a guest has ruined while its owner was playing can be restored', async () => {
  const [owner, stranger] = await connectAccounts('Sitiante', 'Vândalo');
  owner.send(hostFrame);
  const { room } = await owner.receive('hosted');
  stranger.send({ t: 'join', room: room.id, password: '' }); // when there is no farm to back up yet
  await stranger.receive('joined');
  stranger.send({ t: 'leave' });
  owner.send({ t: 'save', data: { day: 60, coins: 900 } });
  owner.send({ t: 'ping' });
  await owner.receive('pong');
  stranger.send({ t: 'join', room: room.id, password: '' });
  await stranger.receive('joined');
  owner.send({ t: 'save', data: { day: 60, coins: 0 } });
  expect(runCommand(['farm-before', 'Sitiante']).output).toContain('day 60, 900 coins');
  // the farm is backed up again if the guest stays longer than ten minutes
  owner.send({ t: 'save', data: { day: 75, coins: 4000 } });
  owner.send({ t: 'ping' });
  await owner.receive('pong');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 11 * 60_000 });
  owner.send({ t: 'save', data: { day: 75, coins: 0 } });
  owner.send({ t: 'ping' });
  await owner.receive('pong');
  const { output: backupList } = runCommand(['farm-before', 'Sitiante']);
  expect(backupList).toContain('day 75, 4000 coins');
  // the farm that a restored backup replaces can be restored, too
  vi.advanceTimersByTime(1000);
  const [, firstDate = ''] = backupList.split('"');
  expect(runCommand(['farm-before', 'Sitiante', firstDate]).succeeded).toBe(true);
  expect(runCommand(['farm-before', 'Sitiante']).output).toContain('day 75, 0 coins');
  vi.useRealTimers();
  for (const { close } of [owner, stranger]) close();
});

test('many backups in a short time don’t displace those of earlier days', async () => {
  const { user } = await registerAccount('Saqueada');
  addRoom(user.id, 'Sítio', null);
  const room = findRoomOfOwner(user.id) as Room;
  vi.useFakeTimers({ toFake: ['Date', 'performance'], now: new Date(2026, 5, 1, 9) });
  // three times an hour, for ten days
  for (let i = 0; i < 3 * 24 * 10; i++) {
    saveFarm(room, { day: i + 1 }, user.id);
    backUpFarm(room);
    vi.advanceTimersByTime(20 * 60_000);
  }
  vi.useRealTimers();
  const backupDates = findFarmBackups(room.id).map(({ date }) => date);
  expect([backupDates[0], new Set(backupDates.map((date) => date.slice(0, 10))).size]).toEqual([
    '2026-06-01 09:00:00',
    11,
  ]);
  expect((backupDates.at(-12) ?? '') > '2026-06-10 12').toBe(true); // those of the last hours are kept, too
  expect(backupDates.length).toBeLessThanOrEqual(30);
});

test('the owner’s last farm can still be restored after strangers have played on it for hours', async () => {
  const { user: owner } = await registerAccount('Distante');
  const { user: stranger } = await registerAccount('Intrusa');
  addRoom(owner.id, 'Sítio', null);
  const room = findRoomOfOwner(owner.id) as Room;
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 5, 1, 17) });
  saveFarm(room, { day: 1 }, owner.id);
  saveFarm(room, { day: 2 }, stranger.id); // backs the farm up, so the next backup isn't the hour's first one
  vi.advanceTimersByTime(5 * 60_000);
  saveFarm(room, { day: 3 }, owner.id);
  for (let day = 4; day < 20; day++) {
    saveFarm(room, { day }, stranger.id);
    vi.advanceTimersByTime(11 * 60_000);
  }
  // the owner finds the farm ruined, and shows it to a friend
  saveFarm(room, { day: 20 }, owner.id);
  backUpFarm(room);
  vi.useRealTimers();
  expect(findFarmBackups(room.id).map(({ farm }) => JSON.parse(farm).day)).toContain(3);
});

test('a player can sign in on another device even if the previous one doesn’t respond', async () => {
  const [lia, noa] = await connectAccounts('Lia', 'Noa');
  lia.send(hostFrame);
  const { room } = await lia.receive('hosted');
  noa.send({ t: 'join', room: room.id, password: '' });
  await noa.receive('joined');
  const newDevice = await connectToRelay(lia.token);
  expect(await lia.closed).toBe(SIGNED_IN_ELSEWHERE);
  newDevice.send({ t: 'ping' });
  await newDevice.receive('pong');
  expect((await noa.receive('room_closed')).message).toBe('A conexão de Lia caiu.');
});

test('a page that reconnects while it waits for a room doesn’t disconnect the player’s other device', async () => {
  const { token, user } = await registerAccount('Viajante');
  const phoneToken = createSession(user.id);
  const phone = await connectToRelay(phoneToken);
  phone.send(hostFrame);
  await phone.receive('hosted');
  const reconnectWhileWaiting = async (token: string, protocolVersion: number) => {
    const socket = new WebSocket(`ws:${serverUrlWithoutScheme()}/api/relay`);
    socket.onopen = () =>
      socket.send(
        JSON.stringify({ t: 'auth', token, v: protocolVersion, waits: true, page: 'waits' }),
      );
    return new Promise((resolve) => {
      socket.onclose = ({ code }) => resolve(code);
      socket.onmessage = ({ data }) => resolve(JSON.parse(String(data)).t);
    });
  };
  expect(await reconnectWhileWaiting(token, NET_PROTO)).toBe(SIGNED_IN_ELSEWHERE);
  expect(await reconnectWhileWaiting(phoneToken, NET_PROTO)).toBe(SIGNED_IN_ELSEWHERE); // another tab on the phone
  expect(await reconnectWhileWaiting(token, 1)).toBe(SIGNED_IN_ELSEWHERE); // an outdated page
  phone.send({ t: 'ping' });
  await phone.receive('pong');
  phone.close();
  await vi.waitFor(async () =>
    expect(await reconnectWhileWaiting(token, NET_PROTO)).toBe('authed'),
  );
  expect(await reconnectWhileWaiting(token, NET_PROTO)).toBe('authed'); // a page may replace its own lost connection
});

test('ids are based on the clock, so that none is used again after a backup was restored', () => {
  const now = Math.floor(Date.now() / 1000);
  const [firstId = 0, secondId = 0] = ['Relógio', 'Ponteiro'].map(
    (nick) => addAccount(nick, '')?.id,
  );
  expect(firstId).toBeGreaterThanOrEqual(now);
  expect(secondId).toBeGreaterThan(firstId);
  giveProduct(firstId, 'moedas_1', '');
  sendNotice(firstId, 'Oi');
  addMessage('mundo', firstId, null, 'Oi');
  for (const table of ['gifts', 'notices', 'messages']) {
    const { id = 0 } = sql<[], { id: number }>(`SELECT max(id) AS id FROM ${table}`).get() ?? {};
    expect(id, table).toBeGreaterThanOrEqual(now);
  }
});

/** Creates an account without a password, and connects a page. */
const connectNewAccount = (nick: string, clientAddress?: string) =>
  connectToRelay(createSession(addAccount(nick, '')?.id ?? 0), undefined, clientAddress);

test('an owner can enter their own room even if it is full', async () => {
  const owner = await connectNewAccount('Zeca');
  owner.send(hostFrame);
  const { room } = await owner.receive('hosted');
  setAlwaysOpen(room.ownerId, true);
  owner.send({ t: 'leave' });
  const strangers = await Promise.all(
    ['Um', 'Dois', 'Tres', 'Quatro'].map((nick) => connectNewAccount(nick)),
  );
  const firstFrame = await strangers[0]?.receive('authed');
  befriend(room.ownerId, firstFrame.user.id);
  for (const player of strangers) {
    player.send({ t: 'join', room: room.id, password: '' });
    await player.receive('joined');
  }
  owner.send(hostFrame);
  expect((await owner.receive('joined', 'error')).members).toHaveLength(4);
  expect((await strangers[3]?.receive('kicked'))?.message).toContain('cheio');
  // no guest has to leave for an owner who has entered too often and must wait
  for (let i = 0; i < 20; i++) owner.send(hostFrame);
  await owner.receive('error');
  strangers[3]?.send({ t: 'join', room: room.id, password: '' });
  await strangers[3]?.receive('joined');
  owner.send(hostFrame);
  owner.send({ t: 'ping' });
  await owner.receive('pong');
  strangers[3]?.send({ t: 'ping' });
  expect((await strangers[3]?.receive('kicked', 'pong'))?.t).toBe('pong');
  for (const { close } of [owner, ...strangers]) close();
});

test('a player who reloads the page while the password is checked can still join', async () => {
  const [owner, friend] = await connectAccounts('Firme', 'Afoito');
  owner.send({ ...hostFrame, private: true, password: 'certa' });
  const { room } = await owner.receive('hosted');
  const joinFrame = { t: 'join', room: room.id, password: 'certa' };
  friend.send(joinFrame);
  const reloadedPage = await connectToRelay(friend.token);
  reloadedPage.send(joinFrame);
  expect(await reloadedPage.receive('joined', 'error')).toMatchObject({ t: 'joined' });
  for (const { close } of [owner, reloadedPage]) close();
});

test('a room password that changes while it is checked lets nobody in', async () => {
  const owner = await registerAccount('Troca');
  const [guest] = await connectAccounts('Lento');
  const oldHash = await hashPassword('velha');
  const newHash = await hashPassword('novinha');
  addRoom(owner.user.id, 'Sítio', oldHash);
  setAlwaysOpen(owner.user.id, true);
  const { id } = findRoomOfOwner(owner.user.id) as Room;
  for (const [changeRoom, message] of [
    [() => setRoomPassword(id, newHash), 'Senha errada.'],
    [() => deleteAccount(owner.user.id), 'Esse servidor não existe mais.'],
  ] as const) {
    setRoomPassword(id, oldHash);
    guest.send({ t: 'join', room: `${id}`, password: 'velha' });
    await new Promise((resolve) => setTimeout(resolve, 20));
    changeRoom();
    expect(await guest.receive('joined', 'error')).toMatchObject({ t: 'error', message });
  }
  guest.close();
});

test('a device isn’t connected if its player signs out while the previous device saves', async () => {
  const { token } = await registerAccount('Apressado');
  const previousDevice = await connectToRelay(token);
  previousDevice.send(hostFrame);
  await previousDevice.receive('hosted');
  const newDevice = await connectToRelay(token);
  await previousDevice.receive('last');
  await sendRequest('POST', '/logout', undefined, token);
  expect((await newDevice.receive('authed', 'error')).code).toBe('sessao');
});

test('wrong room passwords of strangers don’t prevent a friend from joining', async () => {
  const [owner, friend] = await connectAccounts('Sitiada', 'Fiel');
  owner.send({ ...hostFrame, private: true, password: 'certa' });
  const { room } = await owner.receive('hosted');
  // store a hash that is quick to check, because hundreds of guesses follow
  const passwordKey = scryptSync('certa', 'salt', 32, { N: 2, r: 8, p: 1 }).toString('base64');
  setRoomPassword(Number(room.id), `2:8:1:${btoa('salt')}:${passwordKey}`);
  const { code } = (await sendRequest('GET', '/code', undefined, owner.token)).data;
  /**
   * Sends wrong passwords from a new account, and returns the first and last answers. With `wasGuest`, the account has
   * been in the room before.
   */
  const guessPasswords = async (
    nick: string,
    clientAddress: string,
    wasGuest = false,
    guessCount = 15,
  ) => {
    const stranger = await connectNewAccount(nick, clientAddress);
    if (wasGuest) stranger.send({ t: 'join', room: null, code });
    const messages: string[] = [];
    for (let i = 0; i < guessCount; i++) {
      stranger.send({ t: 'join', room: room.id, password: `${i}` });
      messages.push((await stranger.receive('error')).message);
    }
    stranger.close();
    return { first: messages[0], last: messages.at(-1) };
  };
  const householdResults = [];
  for (let i = 0; i < 21; i++)
    householdResults.push(await guessPasswords(`Vizinho${i}`, `2001:db8:9:${i}::1`, true));
  const wrongPasswordText = 'Senha errada.';
  const tooManyFromHereText = expect.stringContaining('Daqui');
  expect([householdResults[4]?.last, householdResults[5]?.last]).toEqual([
    wrongPasswordText,
    tooManyFromHereText,
  ]);
  // the first attempts of all former guests in one network have a limit of their own
  expect([householdResults[19]?.first, householdResults[20]?.first]).toEqual([
    wrongPasswordText,
    tooManyFromHereText,
  ]);
  // in a school class, a pupil can still join with the right password after many others have mistyped it
  for (let i = 0; i < 20; i++) await guessPasswords(`Colega${i}`, '10.0.3.1', true, 3);
  const pupil = await connectNewAccount('Certeira', '10.0.3.1');
  pupil.send({ t: 'join', room: null, code });
  await pupil.receive('joined');
  pupil.send({ t: 'join', room: room.id, password: 'certa' });
  expect((await pupil.receive('joined', 'error')).t).toBe('joined');
  pupil.close();
  let lastMessage: string | undefined;
  for (let i = 0; i < 14; i++)
    ({ last: lastMessage } = await guessPasswords(`Chute${i}`, `10.0.2.${i}`));
  expect(lastMessage).toContain('Muitas tentativas');
  friend.send({ t: 'join', room: room.id, password: 'certa' });
  expect((await friend.receive('joined', 'error')).t).toBe('joined');
});

test('while a private room isn’t open, join attempts don’t count as password attempts', async () => {
  const [owner, friend] = await connectAccounts('Ausente', 'Paciente');
  const privateHostFrame = { ...hostFrame, private: true, password: 'certa' };
  owner.send(privateHostFrame);
  const { room } = await owner.receive('hosted');
  owner.send({ t: 'leave' });
  const joinFrame = { t: 'join', room: room.id, password: 'certa' };
  for (let i = 0; i < 50; i++) {
    friend.send(joinFrame);
    expect((await friend.receive('error')).message).toContain('ainda não abriu');
  }
  owner.send(privateHostFrame);
  await owner.receive('hosted');
  friend.send(joinFrame);
  expect((await friend.receive('joined', 'error')).t).toBe('joined');
  for (const { close } of [owner, friend]) close();
});

test('rooms from one address can’t fill the list of rooms, and friends’ rooms come first', async () => {
  const connectHost = async (nick: string, clientAddress: string) => {
    const player = await connectNewAccount(nick, clientAddress);
    player.send({ ...hostFrame, name: nick });
    const { room } = await player.receive('hosted');
    return { ...player, id: room.ownerId };
  };
  const crowdedHosts = await Promise.all(
    Array.from({ length: 100 }, (_, i) => connectHost(`Muda${i}`, '10.0.0.30')),
  );
  const otherHost = await connectHost('Honesta', '10.0.0.31');
  const { token, user } = await registerAccount('Procura');
  const friendId = crowdedHosts.at(-1)?.id ?? 0;
  befriend(friendId, user.id);
  const fetchRoomNames = async () =>
    (await sendRequest('GET', '/rooms', undefined, token)).data.rooms.map(
      ({ name }: { name: string }) => name,
    );
  const listedNames = await fetchRoomNames();
  expect(listedNames).toHaveLength(100);
  expect(listedNames).toContain('Honesta');
  expect(listedNames[0]).toBe('Muda99');
  await sendRequest('POST', `/chat/bloquear/${friendId}`, undefined, token);
  expect(await fetchRoomNames()).not.toContain('Muda99');
  for (const { close } of [otherHost, ...crowdedHosts]) close();
});

test('outdated pages and unknown tokens are refused', async () => {
  const { token } = await registerAccount('Velho');
  const outdatedPage = await connectToRelay(token, 12);
  expect((await outdatedPage.receive('error')).code).toBe('versao');
  const pageWithForgedToken = await connectToRelay('forged');
  expect((await pageWithForgedToken.receive('error')).code).toBe('sessao');
  await Promise.all([outdatedPage.closed, pageWithForgedToken.closed]);
});

test('invalid frames don’t crash the server, and clients that flood it are disconnected', async () => {
  const [ana, beto, carla] = await connectAccounts('Forja', 'Calma', 'Longa');
  for (const frame of [
    { t: { toString: 1, valueOf: 1 } },
    { t: 'relay', d: { k: { toString: 1 } }, to: { valueOf: 1 } },
    { t: 'join', room: '1e999', code: { toUpperCase: 1 } },
    [null],
  ]) {
    ana.send(frame);
  }
  ana.send({ ...hostFrame, private: true, password: 'abcd' });
  expect((await ana.receive('hosted')).t).toBe('hosted');
  ana.send({ ...hostFrame, private: true, password: 'efgh' });
  for (let i = 0; i < 400; i++) ana.send({ t: 'leave' });
  expect(await ana.closed).toBe(1008);
  carla.send({ t: 'relay', d: 'x'.repeat(1024 * 1024) }); // longer than any frame may be
  expect(await carla.closed).toBe(1009);
  beto.send({ t: 'join', room: null, code: 'ZZZZZZZ' });
  expect((await beto.receive('error')).message).toContain('Código');
});

test('guests who flood a host with a slow connection are disconnected, and the host isn’t', async () => {
  const [owner, beto, ...flooders] = await connectAccounts('Lenta', 'Beto2', 'Cheia', 'Cheio');
  owner.send(hostFrame);
  const { room } = await owner.receive('hosted');
  for (const guest of [beto, ...flooders]) {
    guest.send({ t: 'join', room: room.id, password: '' });
    await guest.receive('joined');
  }
  owner.socket.pause();
  for (const guest of flooders) {
    for (let i = 0; i < 450; i++) {
      guest.send({ t: 'relay', d: 'x'.repeat(30_000), to: owner.id });
    }
  }
  for (const guest of flooders) expect(await guest.closed).toBe(1008);
  owner.socket.resume();
  // long frames are forwarded only from the host
  beto.send({ t: 'relay', d: 'x'.repeat(60_000) });
  beto.send({ t: 'relay', d: 'oi' });
  while ((await owner.receive('relay')).d !== 'oi') expect(owner.received.length).toBeLessThan(40);
  owner.send({ t: 'relay', d: 'x'.repeat(60_000) });
  expect((await beto.receive('relay')).d).toHaveLength(60_000);
});

test('on a full disk, players stay connected and are told that nothing is saved', async () => {
  const { token } = await registerAccount('Disco');
  sql('UPDATE sessions SET used = used - 2 * 86400000').run(); // so that the server tries to update them
  const farm = { data: { day: 3 }, nth: 1 };
  const errorLog = vi.spyOn(console, 'error').mockReturnValue();
  sql('PRAGMA query_only = ON').run();
  const page = await connectToRelay(token);
  expect((await page.receive('authed')).user.nick).toBe('Disco');
  page.send({ ...hostFrame, name: 'Cheio' });
  expect((await page.receive('error')).message).toContain('tropeçou');
  expect((await sendRequest('GET', '/me', undefined, token)).status).toBe(200);
  expect((await sendRequest('PUT', '/save/solo', farm, token)).status).toBe(500);
  sql('PRAGMA query_only = OFF').run();
  expect(errorLog).toHaveBeenCalled();
  errorLog.mockRestore();
  expect((await sendRequest('PUT', '/save/solo', farm, token)).status).toBe(200);
});

test('attempts at a room’s password or code are limited, and signing out disconnects the player', async () => {
  const [owner, attacker, accomplice] = await connectAccounts('Cofre', 'Ladra', 'Comparsa');
  owner.send({ ...hostFrame, private: true, password: 'certa' });
  const { room } = await owner.receive('hosted');
  accomplice.send({ ...hostFrame, private: true, password: 'nossa' });
  const { room: accomplicesRoom } = await accomplice.receive('hosted');
  const answers: string[] = [];
  for (let i = 0; i < 17; i++) {
    if (i % 5 === 0) {
      attacker.send({ t: 'join', room: accomplicesRoom.id, password: 'nossa' }); // the right password of one room doesn't reset the limit of another
      await attacker.receive('joined');
    }
    attacker.send({ t: 'join', room: room.id, password: i < 16 ? `chute${i}` : 'certa' });
    answers.push((await attacker.receive('error', 'joined')).message);
  }
  expect([answers[0], answers.at(-1)]).toEqual([
    'Senha errada.',
    'Muitas tentativas. Espere alguns minutos.',
  ]);
  const guessCode = async (code: string) => {
    attacker.send({ t: 'join', room: null, code });
    return (await attacker.receive('error')).message;
  };
  expect(await guessCode('CHUTE')).toContain('Código');
  for (let i = 0; i < 15; i++) await guessCode(`CHUTE${i}`);
  expect(await guessCode('CHUTE')).toContain('Muitas tentativas');
  await sendRequest('POST', '/logout', undefined, owner.token);
  await owner.closed;
});

test('before the server shuts down, it waits for the hosts’ last saves while they keep arriving', async () => {
  const owners = await Promise.all(['Ultima', 'Derradeira'].map((nick) => connectNewAccount(nick)));
  const rooms: Room[] = [];
  for (const owner of owners) {
    owner.send(hostFrame);
    rooms.push(findRoomOfOwner((await owner.receive('hosted')).room.ownerId) as Room);
  }
  const shutdown = disconnectAllPlayers();
  for (const owner of owners) {
    await new Promise((resolve) => setTimeout(resolve, 700));
    owner.send({ t: 'save', data: { day: 8 } });
  }
  await shutdown;
  for (const { closed } of owners) await closed;
  expect(rooms.map((room) => `${loadFarmForHost(room.owner, room)}`)).toEqual([
    '{"day":8}',
    '{"day":8}',
  ]);
});

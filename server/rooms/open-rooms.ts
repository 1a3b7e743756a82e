import { type OutgoingServerFrame, PLAYERS_MAX, type RoomInfo } from '../../src/online/wire';
import { deleteAccount } from '../account/accounts';
import { rateLimit } from '../core/limits';
import {
  FrameRefused,
  isHost,
  onPlayerDisconnected,
  type Player,
  players,
  requestLastSave,
  sendFrame,
  sendFrameToAll,
} from '../core/players';
import { friendIdsOf, hasBlocked } from '../people/people';
import { backUpFarm, findRoomById, loadFarmForHost, type Room } from './rooms';

declare module '../core/players' {
  interface Player {
    /** the room in which the player is playing */
    room?: OpenRoom;
    /** stored hash of the last room password that the player has entered; it is valid for that room only */
    enteredPasswordHash?: string;
  }
}

/** A room in which somebody is playing. */
export interface OpenRoom {
  id: number;
  /** account id */
  owner: number;
  /** the player whose device simulates the farm */
  host: Player;
  /** all players in the room, including the host, in the order in which they entered */
  members: Set<Player>;
  /** when another player sent something for the first time since the host's last message, in ms; undefined: not yet */
  hostSilentSince?: number | undefined;
}

/**
 * Seconds for which a host may send nothing while others play: enough for a video, or for an invitation in another app.
 * A page that isn't suspended sends the farm's time every two seconds.
 */
const HOST_TIMEOUT = 60;

/** How often an account may enter rooms, in a minute. Limited because the whole farm is sent each time. */
const entryLimit = rateLimit(20, 60);

const openRoomsById = new Map<number, OpenRoom>();

export const getOpenRooms = (): Iterable<OpenRoom> => openRoomsById.values();
export const countPlayersIn = (roomId: number): number =>
  openRoomsById.get(roomId)?.members.size ?? 0;
export const findHostOf = (roomId: number): Player | undefined => openRoomsById.get(roomId)?.host;

isHost.answer((player) => player.room?.host === player);

const toRoomInfo = (room: Room): RoomInfo => ({
  id: String(room.id),
  name: room.name,
  owner: room.nick,
  ownerId: room.owner,
  alwaysOn: room.always_on === 1,
  max: PLAYERS_MAX,
});

const membersOf = ({ members }: OpenRoom) => [...members].map(({ id, nick }) => ({ id, nick }));
const otherMembersOf = ({ members }: OpenRoom, player: Player) =>
  [...members].filter((member) => member !== player);

/**
 * True if a room stays open without its owner, and an account may become its host. Hosts can change anything on the
 * farm, so only the owner, the owner's friends and players who have entered the password may become one. An invitation
 * code isn't enough, because players pass it on to others.
 */
const canHost = (accountId: number, room: Room, passwordHash?: string | null): boolean =>
  room.always_on === 1 &&
  (accountId === room.owner ||
    (room.password !== null && room.password === passwordHash) ||
    friendIdsOf(room.owner).has(accountId));

/**
 * True if somebody is playing in a room, or if an account may open it. `passwordHash` is the hash of the room password
 * that the player has entered.
 */
export const canEnterRoom = (
  accountId: number,
  room: Room,
  passwordHash?: string | null,
): boolean =>
  accountId === room.owner || countPlayersIn(room.id) > 0 || canHost(accountId, room, passwordHash);

const describeWhoCanOpen = ({ password }: Room): string =>
  `Sem o dono, só ${password ? 'os amigos dele e quem tem a senha' : 'os amigos dele'} abrem este servidor.`;

/**
 * Refuses a player who can't enter a room now. `passwordHash` is the hash of the room password that the player has
 * entered. To check everything except the password, pass the room's own hash.
 */
export function refuseIfCannotEnter(
  player: Player,
  room: Room,
  passwordHash: string | null | undefined = player.enteredPasswordHash,
): void {
  if (hasBlocked(room.owner, player.id))
    throw new FrameRefused('Você não pode entrar neste servidor.');
  if (countPlayersIn(room.id) >= PLAYERS_MAX && player.id !== room.owner) {
    throw new FrameRefused('O servidor está cheio.');
  }
  if (!canEnterRoom(player.id, room, passwordHash)) {
    throw new FrameRefused(
      room.always_on ? describeWhoCanOpen(room) : 'O dono ainda não abriu este servidor.',
    );
  }
}

/**
 * Returns a frame with a room's stored farm, as JSON. Doesn't parse the farm, because that would take ten times as long
 * as reading it.
 */
const addFarm = (frame: OutgoingServerFrame, farmJson: Buffer | null): Buffer =>
  Buffer.concat([
    Buffer.from('{"farm":'),
    farmJson ?? Buffer.from('null'),
    Buffer.from(`,${JSON.stringify(frame).slice(1)}`),
  ]);

/**
 * Puts a player into a room. The password, code or invitation must have been checked before. `requestKind`: the kind of
 * frame with which the player enters. Owners may 'join' their own room, too: from the list, or with its code.
 */
export function enterRoom(player: Player, room: Room, requestKind: 'host' | 'join'): void {
  refuseIfCannotEnter(player, room);
  if (!entryLimit.take(player.id)) throw new FrameRefused('Espere um pouco antes de voltar.');
  const openRoom = openRoomsById.get(room.id);
  // if the room is full, the owner replaces the guest who entered last, but never the host
  const lastGuest = openRoom && otherMembersOf(openRoom, openRoom.host)[PLAYERS_MAX - 2];
  if (lastGuest) removeFromRoom(lastGuest, 'O dono chegou, e o servidor estava cheio.');
  if (openRoom) {
    openRoom.members.add(player);
    player.room = openRoom;
    const { host } = openRoom;
    backUpFarm(room);
    const members = membersOf(openRoom);
    sendFrame(player, { t: 'joined', room: toRoomInfo(room), host: host.id, members });
    const { id, nick } = player;
    sendFrameToAll(otherMembersOf(openRoom, player), { t: 'peer_join', user: { id, nick } });
    return;
  }
  const newRoom: OpenRoom = {
    id: room.id,
    owner: room.owner,
    host: player,
    members: new Set([player]),
  };
  openRoomsById.set(room.id, newRoom);
  player.room = newRoom;
  const farm = loadFarmForHost(player.id, room);
  const roomFields = {
    room: toRoomInfo(room),
    members: membersOf(newRoom),
    catchUp: room.always_on === 1 && farm !== null,
  };
  const frame: OutgoingServerFrame =
    requestKind === 'host'
      ? { t: 'hosted', ...roomFields }
      : { t: 'joined', host: player.id, role: 'host', ...roomFields };
  sendFrame(player, addFarm(frame, farm));
}

/** Returns the player who becomes the host once the present one is gone; undefined if nobody may. */
function findNextHost({ id: roomId, host, members }: OpenRoom): Player | undefined {
  const room = findRoomById(roomId);
  return (
    room &&
    [...members].find(
      (member) => member !== host && canHost(member.id, room, member.enteredPasswordHash),
    )
  );
}

/**
 * Notes that a player has sent something. If the host hasn't for `HOST_TIMEOUT`, disconnects it so that another player
 * can take over. Pings don't reveal a suspended page, because its browser still answers them.
 */
export function noteMessageFrom(player: Player): void {
  const { room } = player;
  if (!room) return;
  const now = performance.now();
  if (player === room.host) room.hostSilentSince = undefined;
  else room.hostSilentSince ??= now;
  if (now - (room.hostSilentSince ?? now) < HOST_TIMEOUT * 1000) return;
  room.hostSilentSince = undefined;
  if (findNextHost(room)) room.host.socket.terminate();
}

/**
 * Takes a player out of their room. If the player was the host, another one becomes the host, or the room closes. The
 * reason is 'closed' if the player has closed the page, and 'cut' if the connection was lost: they may return soon.
 */
export function leaveRoom(player: Player, reason: 'left' | 'closed' | 'cut' = 'left'): void {
  const { room } = player;
  if (!room) return;
  player.room = undefined;
  room.members.delete(player);
  if (!room.members.size) {
    openRoomsById.delete(room.id);
    return;
  }
  const { id, nick } = player;
  const isConnectionLost = reason === 'cut';
  if (room.host !== player) {
    sendFrameToAll(room.members, { t: 'peer_leave', id, dropped: isConnectionLost });
    return;
  }
  const nextHost = findNextHost(room);
  if (!nextHost) {
    const storedRoom = findRoomById(room.id);
    const messages = {
      left: storedRoom?.always_on
        ? `${nick} saiu da fazenda. ${describeWhoCanOpen(storedRoom)}`
        : `${nick} fechou o servidor.`,
      closed: `${nick} fechou o jogo.`,
      cut: `A conexão de ${nick} caiu.`,
    };
    closeRoom(room, messages[reason], reason !== 'left');
    return;
  }
  room.host = nextHost;
  room.hostSilentSince = undefined;
  sendFrame(nextHost, addFarm({ t: 'promote' }, loadFarmForHost(nextHost.id, room)));
  const { id: newHost, nick: newHostNick } = nextHost;
  sendFrameToAll(room.members, {
    t: 'peer_leave',
    id,
    dropped: isConnectionLost,
    newHost,
    newHostNick,
  });
}

/** Closes a room and takes all players out. `mayHostReturnSoon` tells their pages that it may open again. */
export function closeRoom(room: OpenRoom, message: string, mayHostReturnSoon = false) {
  openRoomsById.delete(room.id);
  for (const member of room.members) member.room = undefined;
  sendFrameToAll(room.members, { t: 'room_closed', message, dropped: mayHostReturnSoon });
}

/** Removes a player from their room, and says why. */
function removeFromRoom(player: Player, message: string, leaveReason?: 'cut') {
  leaveRoom(player, leaveReason);
  sendFrame(player, { t: 'kicked', message });
}

/** Removes an account's player from an owner's room, if the player is there. */
export async function kickFromRoomOfOwner(ownerId: number, accountId: number): Promise<void> {
  const player = players.get(accountId);
  if (player?.room?.owner !== ownerId) return;
  // If the player is the host, only their device has the last seconds of play. If it doesn't save them, report a lost
  // connection ('cut'), so that the other players read that these seconds may be lost.
  const isSaved = await requestLastSave(player);
  if (player.room?.owner !== ownerId) return;
  removeFromRoom(player, 'O dono tirou você deste servidor.', isSaved ? undefined : 'cut');
}

onPlayerDisconnected.after((_, player, hasLeftCleanly) =>
  leaveRoom(player, hasLeftCleanly ? 'closed' : 'cut'),
);

deleteAccount.wrap((originalDelete) => (accountId) => {
  const openRoom = [...openRoomsById.values()].find(({ owner }) => owner === accountId);
  if (openRoom) closeRoom(openRoom, 'O dono fechou o servidor.');
  originalDelete(accountId);
});

/** Returns the room in which an account is playing. */
export const findCurrentRoomOf = (accountId: number): Room | undefined => {
  const roomId = players.get(accountId)?.room?.id;
  return roomId === undefined ? undefined : findRoomById(roomId);
};

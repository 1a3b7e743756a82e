import { Hono } from 'hono';
import { type OwnServer, PLAYERS_MAX, type RoomListing } from '../../src/online/wire';
import { requireAccount } from '../account/account-middleware';
import { householdOf, requestHousehold } from '../core/http';
import { friendIdsOf, idsBlockedEitherWay } from '../people/people';
import { canEnterRoom, countPlayersIn, findHostOf, getOpenRooms } from './open-rooms';
import { findAlwaysOpenRooms, findRoomById, findRoomOfOwner, type Room } from './rooms';

/** Maximum number of rooms in the list that a page gets. */
const MAX_LISTED_ROOMS = 100;
/** Number of rooms from one household (internet connection) that keep their rank in the list. Its others come last. */
const MAX_RANKED_ROOMS_PER_HOUSEHOLD = 10;

const toRoomListing = (room: Room): RoomListing => ({
  id: String(room.id),
  name: room.name,
  owner: room.nick,
  players: countPlayersIn(room.id),
  max: PLAYERS_MAX,
  private: room.password !== null,
  alwaysOn: room.always_on === 1,
});

/** Returns a room's rank in the list. Rooms with more players have a higher one, but full rooms have the lowest. */
const roomRank = (roomId: number) => {
  const playerCount = countPlayersIn(roomId);
  return playerCount < PLAYERS_MAX ? playerCount : -1;
};

/**
 * Moves a household's rooms after the first MAX_RANKED_ROOMS_PER_HOUSEHOLD to the end of a list, because anybody can
 * create many accounts. Players of the same household, such as a school class, still see them in the original order.
 */
function putExcessRoomsLast(roomIds: readonly number[], household: string): number[] {
  const roomCounts = new Map<string, number>();
  const excessRoomIds = new Set(
    roomIds.filter((roomId) => {
      const host = findHostOf(roomId);
      const hostHousehold = host ? householdOf(host.address) : household;
      const roomCount = (roomCounts.get(hostHousehold) ?? 0) + 1;
      roomCounts.set(hostHousehold, roomCount);
      return hostHousehold !== household && roomCount > MAX_RANKED_ROOMS_PER_HOUSEHOLD;
    }),
  );
  return [...roomIds.filter((roomId) => !excessRoomIds.has(roomId)), ...excessRoomIds];
}

export const roomRoutes = new Hono()
  .get('/rooms', requireAccount, (context) => {
    const { id: accountId } = context.var.account;
    const blockedIds = idsBlockedEitherWay(accountId);
    const friendIds = friendIdsOf(accountId);
    const alwaysOpenRooms = new Map(findAlwaysOpenRooms().map((room) => [room.id, room]));
    const roomIds = new Set(alwaysOpenRooms.keys());
    const friendsRoomIds = new Set<number>();
    for (const { id, owner } of getOpenRooms()) {
      roomIds.add(id);
      if (friendIds.has(owner)) friendsRoomIds.add(id);
    }
    const rooms: RoomListing[] = [];
    const rankedRoomIds = [...roomIds].sort((a, b) => roomRank(b) - roomRank(a));
    // friends' rooms come first, because those with few players might not fit into the list otherwise
    const rankedFriendsRoomIds = rankedRoomIds.filter((id) => friendsRoomIds.has(id));
    for (const roomId of new Set([
      ...rankedFriendsRoomIds,
      ...putExcessRoomsLast(rankedRoomIds, requestHousehold(context)),
    ])) {
      const room = alwaysOpenRooms.get(roomId) ?? findRoomById(roomId);
      if (!room || blockedIds.has(room.owner)) continue;
      // pass the room's own password, because the list also shows rooms whose password the player hasn't entered yet
      if (canEnterRoom(accountId, room, room.password)) rooms.push(toRoomListing(room));
      if (rooms.length === MAX_LISTED_ROOMS) break;
    }
    return context.json({ rooms });
  })
  .get('/farm', requireAccount, (context) => {
    const room = findRoomOfOwner(context.var.account.id);
    if (!room) return context.json({ farm: null });
    const { id, name, password, day, coins, lvl } = room;
    const farm: OwnServer = {
      name,
      private: password !== null,
      hasData: day > 0,
      day,
      coins,
      lvl,
      players: countPlayersIn(id),
    };
    return context.json({ farm });
  });

import { Hono } from 'hono';
import { type OwnServer, PLAYERS_MAX, type RoomListing } from '../../src/online/wire';
import { signedIn } from '../account/signed-in';
import { hasBlocked } from '../people/people';
import { openRooms, playersIn } from './open';
import { alwaysOpen, type Room, roomById, roomOf } from './rooms';

/** Servers on one list. */
const MOST = 100;

const listed = (room: Room): RoomListing => ({
  id: String(room.id),
  name: room.name,
  owner: room.nick,
  players: playersIn(room.id),
  max: PLAYERS_MAX,
  private: room.password !== null,
  alwaysOn: room.always_on === 1,
});

/** Those with the most players first, the full ones last. */
const rank = ({ players, max }: RoomListing) => (players < max ? players : -1);

export const roomRoutes = new Hono()
  .get('/rooms', signedIn, (c) => {
    const rooms = new Map(alwaysOpen().map((room) => [room.id, room]));
    for (const { id } of openRooms()) {
      const room = roomById(id);
      if (room) rooms.set(id, room);
    }
    const { id: me } = c.var.account;
    const mayEnter = [...rooms.values()].filter(({ owner }) => !hasBlocked(owner, me));
    const list = mayEnter.map(listed).sort((a, b) => rank(b) - rank(a));
    return c.json({ rooms: list.slice(0, MOST) });
  })
  .get('/farm', signedIn, (c) => {
    const room = roomOf(c.var.account.id);
    if (!room) return c.json({ farm: null });
    const { id, name, password, day, coins, lvl } = room;
    const farm: OwnServer = {
      name,
      private: password !== null,
      hasData: day > 0,
      day,
      coins,
      lvl,
      players: playersIn(id),
    };
    return c.json({ farm });
  });

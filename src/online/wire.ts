// What goes between the page and its server, as both sides know it. Nothing here may need a page.
import * as v from 'valibot';
import { GAME_BUILD } from '../engine/core/build-number';
import { may, or, rows, text, whole } from '../engine/core/outside';

/**
 * Of the talk in rooms: the relay turns other versions away. Each row, deed and saved field is part of
 * that talk, so every version has its own.
 */
export const NET_PROTO = GAME_BUILD;

/** Close code of a connection whose account has come in from another device. */
export const ELSEWHERE = 4002;
/** Code of an error: this password, code or invitation opens no room, or no longer does. */
export const NO_KEY = 'chave';
/** The same: the server plays another version, and only a page that is opened anew gets in. */
export const OLD_PAGE = 'versao';

export const PLAYERS_MAX = 4;
export const NICK_MAX = 16;

const id = whole(1);
/** of an account */
const nick = text(40);
const message = text(300);

// --- HTTP ---

export const accountUser = v.object({ id, nick, look: v.optional(v.unknown()) });
export type AccountUser = v.InferOutput<typeof accountUser>;

/** The solo farm as the server keeps it. */
export const cloudCopy = v.object({
  data: v.record(v.string(), v.unknown()),
  /** changes with every upload, and is only ever compared */
  rev: v.union([text(80), v.number()]),
  /** the newest version of the game, by which it may have been saved */
  build: v.optional(whole(), 0),
});
export type CloudCopy = v.InferOutput<typeof cloudCopy>;

/** What the server's copy is called now; null: there is none. */
export const cloudRev = v.object({ rev: v.nullable(v.union([text(80), v.number()])) });
export type CloudRev = v.InferOutput<typeof cloudRev>;

const roomListing = v.object({
  id: text(40),
  name: text(60),
  /** his nick */
  owner: nick,
  players: whole(),
  max: whole(1),
  private: v.boolean(),
  /** goes on without its owner: another player takes the farm over */
  alwaysOn: v.boolean(),
});
export type RoomListing = v.InferOutput<typeof roomListing>;
export const roomList = v.object({ rooms: or(rows(roomListing), []) });

const ownServer = v.object({
  name: text(60),
  private: v.boolean(),
  /** somebody has played on it */
  hasData: v.boolean(),
  day: or(whole(), 0),
  coins: or(whole(), 0),
  lvl: or(whole(), 0),
  players: or(whole(), 0),
});
export type OwnServer = v.InferOutput<typeof ownServer>;
export const ownServerReply = v.object({ farm: v.nullable(ownServer) });

const invite = v.object({
  id,
  from: nick,
  /** of the room */
  name: text(60),
  /** one can enter now */
  open: v.boolean(),
  players: whole(),
});
export type Invite = v.InferOutput<typeof invite>;
export const inviteList = v.object({ invites: rows(invite) });

export const newestBuild = v.object({
  build: v.pipe(v.union([v.number(), v.string()]), v.transform(Number), v.finite()),
  /** address of the phone's package */
  apk: may(v.pipe(v.string(), v.url(), v.startsWith('https://'))),
});
export type NewestBuild = v.InferOutput<typeof newestBuild>;

// --- frames of the relay ---

const player = v.object({ id, nick });
export type NetPlayer = v.InferOutput<typeof player>;

const roomInfo = v.object({
  id: text(40),
  name: text(60),
  /** who owns it: nickname and account */
  owner: nick,
  ownerId: id,
  /** it stays open without its owner: whoever enters it empty looks after the farm */
  alwaysOn: v.boolean(),
  /** players that it holds */
  max: whole(1),
});
/** The room of the server in which this player is. */
export type RoomInfo = v.InferOutput<typeof roomInfo>;

/** A whole saved game, unread; null: nobody has played there yet. */
const farm = v.nullish(v.record(v.string(), v.unknown()), null);
const members = rows(player);

/** From the server, by their kind. */
export const serverFrame = v.variant('t', [
  v.object({ t: v.literal('authed'), user: player }),
  v.object({ t: v.literal('error'), code: may(text(40)), message: may(message) }),
  v.object({
    t: v.literal('hosted'),
    room: roomInfo,
    members,
    farm,
    /** time has passed there with nobody in it */
    catchUp: or(v.optional(v.boolean(), false), false),
  }),
  v.object({
    t: v.literal('joined'),
    room: roomInfo,
    host: id,
    members,
    /** host: nobody was there, and this device runs the farm now */
    role: may(v.literal('host')),
    farm,
    catchUp: or(v.optional(v.boolean(), false), false),
  }),
  v.object({ t: v.literal('peer_join'), user: player }),
  v.object({
    t: v.literal('peer_leave'),
    id,
    /** his line has failed; he didn't leave */
    dropped: may(v.boolean()),
    newHost: may(id),
    newHostNick: may(nick),
  }),
  v.object({ t: v.literal('promote'), farm }),
  v.object({ t: v.literal('invited') }),
  v.object({
    t: v.literal('room_closed'),
    message: may(message),
    /** its host didn't close it, and may be back soon */
    dropped: may(v.boolean()),
  }),
  v.object({ t: v.literal('kicked'), message: may(message) }),
  /** the account has come in elsewhere: the farm goes out once more, and then the line ends */
  v.object({ t: v.literal('last') }),
  /** the farm that came with this number is stored */
  v.object({ t: v.literal('saved'), n: v.number() }),
  v.object({ t: v.literal('pong') }),
  v.object({ t: v.literal('relay'), from: id, d: v.unknown() }),
]);
export type ServerFrame = v.InferOutput<typeof serverFrame>;
export type ServerFrameIn = v.InferInput<typeof serverFrame>;

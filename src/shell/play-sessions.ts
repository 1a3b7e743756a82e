import * as v from 'valibot';
import { integer, listSkippingInvalid, orDefault, text } from '../engine/core/schemas';

// Every saved farm lists the play sessions in which it was played. Devices and the server compare these lists to find
// out whether one farm is a later version of another. A play session lasts at most from loading a farm until its page
// closes.

/** Maximum number of earlier play sessions in a list: the first one and the latest ones are kept. */
const MAX_SESSIONS = 99;

/** Pairs of a play session's id and the time of its last save after the player did something (see `em`). */
const sessionListSchema = listSkippingInvalid(v.tuple([text(20), integer()]), MAX_SESSIONS);
type SessionList = v.InferOutput<typeof sessionListSchema>;

const playSessionsSchema = v.object({
  /** id of the latest play session */
  vez: text(20),
  /**
   * when the farm was last saved after the player did something, in ms since the epoch; on a shared farm, the number
   * of that save. A save doesn't change it if only time has passed since the last one.
   */
  em: integer(),
  /** earlier play sessions, the oldest first */
  antes: sessionListSchema,
  /** play sessions of other farms that the player gave up for this one; nothing played there is in this farm */
  deixou: orDefault(sessionListSchema, []),
  /** version of the game that last saved the farm */
  versao: orDefault(integer(), 0),
});
type PlaySessions = v.InferOutput<typeof playSessionsSchema>;

export type SavedFarm = Readonly<Record<string, unknown>>;

/** Returns when a farm was saved, in ms since the epoch; 0 if unknown. */
export const saveTimeOf = (farm: unknown) => {
  const parsed = v.safeParse(v.object({ savedAt: integer(1) }), farm);
  return parsed.success ? parsed.output.savedAt : 0;
};

/** Reads a farm's play sessions. Farms from older versions of the game have none: their save time is used instead. */
export function playSessionsOf(farm: SavedFarm | null): PlaySessions {
  const parsed = v.safeParse(playSessionsSchema, farm?.linha);
  const savedAt = saveTimeOf(farm);
  return parsed.success
    ? parsed.output
    : { vez: `${savedAt}`, em: savedAt, antes: [], deixou: [], versao: 0 };
}

const allSessions = ({
  vez: sessionId,
  em: lastPlayed,
  antes: earlierSessions,
}: PlaySessions): SessionList => [...earlierSessions, [sessionId, lastPlayed]];

// --- comparing two farms ---

const includesSession = (
  sessions: SessionList,
  { vez: sessionId, em: lastPlayed }: Pick<PlaySessions, 'vez' | 'em'>,
) =>
  sessions.some(([listedId, playedUntil]) => listedId === sessionId && playedUntil >= lastPlayed);

/**
 * True if both saved farms were last played in the same session, up to the same moment. They differ at most in what
 * grew while nobody played.
 */
export function hasSameProgress(farm: SavedFarm | null, otherFarm: SavedFarm | null): boolean {
  const { vez: sessionId, em: lastPlayed } = playSessionsOf(farm);
  const otherSessions = playSessionsOf(otherFarm);
  return sessionId === otherSessions.vez && lastPlayed === otherSessions.em;
}

/** True if `farm` is the same as `earlierFarm`, or a later version that contains everything played there. */
export const isSameOrLaterFarm = (farm: SavedFarm | null, earlierFarm: SavedFarm | null) =>
  hasSameProgress(farm, earlierFarm)
    ? saveTimeOf(farm) >= saveTimeOf(earlierFarm)
    : includesSession(allSessions(playSessionsOf(farm)), playSessionsOf(earlierFarm));

/** True if `farm` replaces `otherFarm`: it's a later version, or the player has chosen it over the other one. */
export const canReplace = (farm: SavedFarm | null, otherFarm: SavedFarm | null) =>
  isSameOrLaterFarm(farm, otherFarm) ||
  includesSession(playSessionsOf(farm).deixou, playSessionsOf(otherFarm));

/** True if both farms have a play session in common and `farm` was played more recently. */
export function isLaterBranch(farm: SavedFarm | null, otherFarm: SavedFarm | null): boolean {
  const [sessions, otherSessions] = [playSessionsOf(farm), playSessionsOf(otherFarm)];
  const haveCommonSession = allSessions(sessions).some(([sessionId]) =>
    allSessions(otherSessions).some(([otherId]) => otherId === sessionId),
  );
  return haveCommonSession && sessions.em > otherSessions.em;
}

/**
 * True if `isLaterBranch` is true, but `farm` was played in so many sessions since then that its list no longer reaches
 * back to `otherFarm`: nobody can tell whether `farm` is a later version of it.
 */
export function mayBeLaterVersion(farm: SavedFarm | null, otherFarm: SavedFarm | null): boolean {
  const { antes: earlierSessions } = playSessionsOf(farm);
  const listCompleteSince =
    earlierSessions.length === MAX_SESSIONS ? (earlierSessions[1]?.[1] ?? 0) : 0;
  return isLaterBranch(farm, otherFarm) && playSessionsOf(otherFarm).em < listCompleteSince;
}

// --- starting a play session ---

/**
 * Starts a new play session: returns the farm's play sessions with the new one as the latest. `replacedFarm` is another
 * farm that the player gives up for this one.
 */
export function addPlaySession(
  farm: SavedFarm | null,
  lastPlayed: number,
  replacedFarm: SavedFarm | null,
): PlaySessions {
  const playSessions = playSessionsOf(farm);
  const earlierSessions = farm ? allSessions(playSessions) : [];
  if (earlierSessions.length > MAX_SESSIONS)
    earlierSessions.splice(1, earlierSessions.length - MAX_SESSIONS);
  const addedSessions = replacedFarm
    ? [...playSessionsOf(replacedFarm).deixou, ...allSessions(playSessionsOf(replacedFarm))]
    : [];
  const replacedSessions = [...playSessions.deixou, ...addedSessions]
    .filter(
      ([sessionId, lastPlayedThere], i, all) =>
        !includesSession([...earlierSessions, ...all.slice(i + 1)], {
          vez: sessionId,
          em: lastPlayedThere,
        }),
    ) // no duplicates
    .slice(-MAX_SESSIONS);
  return {
    ...playSessions,
    vez: Math.random().toString(36).slice(2, 10),
    em: lastPlayed,
    antes: earlierSessions,
    deixou: replacedSessions,
  };
}

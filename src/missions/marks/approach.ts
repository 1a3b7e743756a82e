import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { distanceToPlayer } from '../../farm/player';
import { AREA, areaToWorld } from '../../places/inner/areas';
import { currentArea } from '../../places/inner/walk';
import { ilha } from '../../places/island/island';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto, portoFala } from '../../places/port/port';
import { isAnybodyTalking } from '../../places/speech/say';
import { campEvento } from '../../places/story/mission';
import { aproxIlhaTem, portMark } from './heads';

// People in the port and on the island start a conversation when the player comes near, if they have something to say.
// `places/speech/talking.ts` does the same for the neighbours on the farm.

interface NearbyPerson {
  position: Pos;
  /** Distance in metres at which the person starts to talk. */
  startDistance: number;
  /** The person starts no other conversation until the player has been farther away than this, in metres. */
  resetDistance: number;
  /** Minimum time in seconds before the person starts again. */
  pauseTime: number;
  talk(): void;
}

function* nearbyPeople(): Generator<
  readonly [id: string, person: NearbyPerson, wantsToTalk: boolean]
> {
  const areaIndex = currentArea();
  const { islandTonico } = ilha;
  if (areaIndex === AREA.ilha && islandTonico) {
    const { x, z } = islandTonico.root.position;
    const talk = () => void campEvento('tonico_ilha');
    yield [
      'ilha',
      {
        position: areaToWorld(areaIndex, x, z),
        startDistance: 3.4,
        resetDistance: 7.5,
        pauseTime: 45,
        talk,
      },
      aproxIlhaTem(),
    ];
  }
  if (areaIndex !== AREA.porto) return;
  for (const [personIndex, { x, z }] of porto.people.entries()) {
    const mark = portMark(personIndex);
    const wantsToTalk = mark !== null && (mark.kind !== 'espera' || !mark.isOrder);
    const person = {
      position: areaToWorld(areaIndex, x, z),
      startDistance: 3.2,
      resetDistance: 7,
      pauseTime: 90,
      talk: () => portoFala(personIndex),
    };
    yield [`p${personIndex}`, person, wantsToTalk];
  }
}

/** Seconds until a person may start to talk again, by id. */
const remainingPauseTimes = new Map<string, number>();
/** Ids of the people who have talked since the player came near them. */
const peopleWhoSpoke = new Set<string>();
/** Seconds between two checks whether somebody should start to talk. */
const TALK_CHECK_INTERVAL = 0.2;

FRAME_STEPS.aproxima = everySeconds(TALK_CHECK_INTERVAL, (dt) => {
  for (const [id, remainingTime] of remainingPauseTimes)
    remainingPauseTimes.set(id, remainingTime - dt);
  if (game.state !== 'playing' || falaGuest() || isAnybodyTalking()) return;
  for (const [
    id,
    { position, startDistance, resetDistance, pauseTime, talk },
    wantsToTalk,
  ] of nearbyPeople()) {
    const distance = distanceToPlayer(position);
    if (!wantsToTalk || distance > resetDistance) peopleWhoSpoke.delete(id);
    if (
      !wantsToTalk ||
      distance > startDistance ||
      peopleWhoSpoke.has(id) ||
      (remainingPauseTimes.get(id) ?? 0) > 0
    )
      continue;
    peopleWhoSpoke.add(id);
    remainingPauseTimes.set(id, pauseTime);
    talk();
    return;
  }
});
FRAME_STEPS.aproxima.visitMode = 'home'; // pauses while the player visits another farm

import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { distanceToPlayer } from '../../farm/player';
import { AREA, areaToWorld } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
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
  talkDistance: number;
  /** The person starts no other conversation until the player has been farther away than this, in metres. */
  leaveDistance: number;
  /** Minimum time in seconds before the person starts again. */
  talkInterval: number;
  talk(): void;
}

function* nearbyPeople(): Generator<
  readonly [id: string, person: NearbyPerson, wantsToTalk: boolean]
> {
  const areaIndex = currentAreaIndex();
  const { islandTonico } = ilha;
  if (areaIndex === AREA.ilha && islandTonico) {
    const { x, z } = islandTonico.root.position;
    const talk = () => void campEvento('tonico_ilha');
    yield [
      'ilha',
      {
        position: areaToWorld(areaIndex, x, z),
        talkDistance: 3.4,
        leaveDistance: 7.5,
        talkInterval: 45,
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
      talkDistance: 3.2,
      leaveDistance: 7,
      talkInterval: 90,
      talk: () => portoFala(personIndex),
    };
    yield [`p${personIndex}`, person, wantsToTalk];
  }
}

/** Seconds until a person may start to talk again, by id. */
const talkDelays = new Map<string, number>();
/** Ids of the people who have talked since the player came near them. */
const peopleWhoSpoke = new Set<string>();
/** Seconds between two checks whether somebody should start to talk. */
const TALK_CHECK_INTERVAL = 0.2;

FRAME_STEPS.aproxima = everySeconds(TALK_CHECK_INTERVAL, (dt) => {
  for (const [id, talkDelay] of talkDelays) talkDelays.set(id, talkDelay - dt);
  if (game.state !== 'playing' || falaGuest() || isAnybodyTalking()) return;
  for (const [
    id,
    { position, talkDistance, leaveDistance, talkInterval, talk },
    wantsToTalk,
  ] of nearbyPeople()) {
    const distance = distanceToPlayer(position);
    if (!wantsToTalk || distance > leaveDistance) peopleWhoSpoke.delete(id);
    if (
      !wantsToTalk ||
      distance > talkDistance ||
      peopleWhoSpoke.has(id) ||
      (talkDelays.get(id) ?? 0) > 0
    )
      continue;
    peopleWhoSpoke.add(id);
    talkDelays.set(id, talkInterval);
    talk();
    return;
  }
});

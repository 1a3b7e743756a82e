import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { distanceToPlayer } from '../../farm/player';
import { AREA, toInnerWorld } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { ilha } from '../../places/island/island';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto, portoFala } from '../../places/port/port';
import { isAnybodyTalking } from '../../places/speech/say';
import { campEvento } from '../../places/story/mission';
import { aproxIlhaTem, portMark } from './heads';

// People in the port and on the island start to talk by themselves when the player walks up to them, if they have
// something to say. `places/speech/near.ts` does the same for the neighbours on the farm.

interface Talker {
  at: Pos;
  /** Distance in metres at which the person starts to talk. */
  near: number;
  /** Distance in metres that the player has to move away before the person may start again. */
  far: number;
  /** Minimum time in seconds before the person starts again. */
  calm: number;
  talk(): void;
}

function* talkers(): Generator<readonly [id: string, who: Talker, wants: boolean]> {
  const area = hereArea();
  const { tonicoIlha } = ilha;
  if (area === AREA.ilha && tonicoIlha) {
    const { x, z } = tonicoIlha.root.position;
    const talk = () => void campEvento('tonico_ilha');
    yield [
      'ilha',
      { at: toInnerWorld(area, x, z), near: 3.4, far: 7.5, calm: 45, talk },
      aproxIlhaTem(),
    ];
  }
  if (area !== AREA.porto) return;
  for (const [i, { x, z }] of porto.npcs.entries()) {
    const mark = portMark(i);
    const wants = mark !== null && (mark.kind !== 'espera' || !mark.order);
    const who = {
      at: toInnerWorld(area, x, z),
      near: 3.2,
      far: 7,
      calm: 90,
      talk: () => portoFala(i),
    };
    yield [`p${i}`, who, wants];
  }
}

/** Seconds until a person may start to talk again, by id. */
const calmLeft = new Map<string, number>();
/** Ids of the people who have talked since the player came near them. */
const haveSpoken = new Set<string>();
/** Seconds between two checks. */
const CHECK_INTERVAL = 0.2;

STEPS.aproxima = everySeconds(CHECK_INTERVAL, (passed) => {
  for (const [id, left] of calmLeft) calmLeft.set(id, left - passed);
  if (game.state !== 'playing' || falaGuest() || isAnybodyTalking()) return;
  for (const [id, { at, near, far, calm: rest, talk }, wants] of talkers()) {
    const distance = distanceToPlayer(at);
    if (!wants || distance > far) haveSpoken.delete(id);
    if (!wants || distance > near || haveSpoken.has(id) || (calmLeft.get(id) ?? 0) > 0) continue;
    haveSpoken.add(id);
    calmLeft.set(id, rest);
    talk();
    return;
  }
});
STEPS.aproxima.visit = 'home';

import { Vector3 } from 'three';
import { runLater } from '../../engine/core/timers';
import { crossing } from '../../places/crossing/crossing';
import { ilha } from '../../places/island/island';
import type { WaitingCharacter } from '../../places/scenery/tonico';
import { awayVisibilityCheck } from '../../places/speech/lines';
import { falaSay } from '../../places/speech/say';
import type { Talker } from '../../places/speech/talking';

// Tonico as a speaker in the cove and on the island.

const worldPosition = new Vector3();

/** Returns the speaker for one of Tonico's figures, which talks where that figure stands. */
function campDollSpk(rig: WaitingCharacter | null, giver?: string): Talker | null {
  if (!rig) return null;
  rig.talker ??= Object.assign(
    {
      voice: 'tonico',
      name: 'Tonico',
      bubbleY: 2.7,
      rig,
      isVisible: awayVisibilityCheck(rig.root),
      getPosition: () => {
        const { x, z } = rig.root.getWorldPosition(worldPosition);
        return { x, z };
      },
    },
    giver && { giver },
  );
  return rig.talker;
}

export const coveTonico = () => campDollSpk(ilha.coveTonico);
/** Tonico on the island, who offers the repairs. */
export const campIlhaSpk = () => campDollSpk(ilha.islandTonico, 'tonico_ilha');

/** Lets Tonico say a line after some seconds, or later if the boat trip is still being shown. */
export function sayLater(seconds: number, getSpeaker: () => Talker | null, line: string): void {
  runLater(seconds, () => {
    const speaker = getSpeaker();
    if (crossing.travel) sayLater(0.3, getSpeaker, line);
    else if (speaker?.isVisible()) falaSay(speaker, line);
  });
}

import { Vector3 } from 'three';
import { runLater } from '../../engine/core/timers';
import { boatTrip } from '../../places/crossing/crossing';
import { ilha } from '../../places/island/island';
import type { WaitingCharacter } from '../../places/scenery/tonico';
import { makeAwayVisibilityCheck } from '../../places/speech/lines';
import { falaSay } from '../../places/speech/say';
import type { ConversationPartner } from '../../places/speech/talking';

// Lets Tonico talk in the cove and on the island. Each of the two places has its own figure of him.

const figurePosition = new Vector3();

/** Returns the speaker for one of Tonico's figures, which talks where that figure stands. */
function campDollSpk(rig: WaitingCharacter | null, giver?: string): ConversationPartner | null {
  if (!rig) return null;
  rig.speaker ??= Object.assign(
    {
      voice: 'tonico',
      name: 'Tonico',
      bubbleY: 2.7,
      rig,
      isVisible: makeAwayVisibilityCheck(rig.root),
      getPosition: () => {
        const { x, z } = rig.root.getWorldPosition(figurePosition);
        return { x, z };
      },
    },
    giver && { giver },
  );
  return rig.speaker;
}

export const coveTonicoSpeaker = () => campDollSpk(ilha.coveTonico);
/** Tonico on the island, who offers the repairs. */
export const campIlhaSpk = () => campDollSpk(ilha.islandTonico, 'tonico_ilha');

/** Lets Tonico say a line after some seconds, or later if the boat trip is still being shown. */
export function sayLater(
  seconds: number,
  getSpeaker: () => ConversationPartner | null,
  line: string,
): void {
  runLater(seconds, () => {
    const speaker = getSpeaker();
    if (boatTrip.travel) sayLater(0.3, getSpeaker, line);
    else if (speaker?.isVisible()) falaSay(speaker, line);
  });
}

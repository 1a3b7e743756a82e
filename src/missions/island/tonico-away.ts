import { Vector3 } from 'three';
import { later } from '../../engine/core/later';
import { crossing } from '../../places/crossing/crossing';
import { ilha } from '../../places/island/island';
import type { Doll } from '../../places/scenery/tonico';
import { byFigureThere } from '../../places/speech/lines';
import type { Talker } from '../../places/speech/near';
import { falaSay } from '../../places/speech/say';

// Tonico as a speaker in the cove and on the island.

const spot = new Vector3();

/** Returns the speaker for one of Tonico's figures, which talks where that figure stands. */
function campDollSpk(rig: Doll | null, giver?: string): Talker | null {
  if (!rig) return null;
  rig.talker ??= Object.assign(
    {
      voz: 'tonico',
      nome: 'Tonico',
      headY: 2.7,
      rig,
      seen: byFigureThere(rig.root),
      at: () => {
        const { x, z } = rig.root.getWorldPosition(spot);
        return { x, z };
      },
    },
    giver && { giver },
  );
  return rig.talker;
}

export const coveTonico = () => campDollSpk(ilha.tonicoCais);
/** Tonico on the island, who offers the repairs. */
export const campIlhaSpk = () => campDollSpk(ilha.tonicoIlha, 'tonico_ilha');

/** Lets Tonico say a line after so many seconds, or later if the boat trip is still being shown. */
export function saysSoon(seconds: number, who: () => Talker | null, line: string): void {
  later(seconds, () => {
    const w = who();
    if (crossing.travel) saysSoon(0.3, who, line);
    else if (w?.seen()) falaSay(w, line);
  });
}

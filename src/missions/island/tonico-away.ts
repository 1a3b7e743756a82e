import { Vector3 } from 'three';
import { later } from '../../engine/core/later';
import { crossing } from '../../places/crossing/crossing';
import { ilha } from '../../places/island/island';
import type { Doll } from '../../places/scenery/tonico';
import { byFigureThere } from '../../places/speech/lines';
import type { Talker } from '../../places/speech/near';
import { falaSay } from '../../places/speech/say';

// Tonico in the cove and on the island, as he speaks.

const spot = new Vector3();

/** Lets a figure of him speak where it stands. */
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
/** Who has the repairs of the island to offer. */
export const campIlhaSpk = () => campDollSpk(ilha.tonicoIlha, 'tonico_ilha');

/** Lets him say something in so many seconds, or when the boat's picture has gone. */
export function saysSoon(seconds: number, who: () => Talker | null, line: string): void {
  later(seconds, () => {
    const w = who();
    if (crossing.travel) saysSoon(0.3, who, line);
    else if (w?.seen()) falaSay(w, line);
  });
}

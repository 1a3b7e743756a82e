import * as v from 'valibot';
import { bag } from '../../farm/bag';
import { deed } from '../../farm/deed';
import { reward } from '../../farm/money';

declare module '../../farm/money' {
  interface Counters {
    /** numbers of visits to the port, the island and the cove */
    portoVisita: number;
    ilhaVisita: number;
    caisVisita: number;
  }
}

/** Counts a visit to a neighbour, or to a place beyond the farm. Some of the farm's tasks ask for such visits. */
export const countVisit = deed(
  'chegou',
  { k: v.picklist(['portoVisita', 'ilhaVisita', 'caisVisita', 'minaDentro', 'vizVisita']) },
  ({ k: counter }) => {
    if (counter === 'portoVisita') bag.porto.visitas++;
    reward(counter, 0); // increases the counter, without experience points
  },
);

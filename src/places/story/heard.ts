import { SAVED } from '../../engine/core/section';
import { bag } from '../../farm/bag';
import { deed, key } from '../../farm/deed';
import { profile } from '../../shell/profile/profile';
import './mission';

// What a player has been told already: nobody tells him his long story twice. "of_rede" stands for
// the offer of that mission. It goes with his missions, also on a farm that he shares.

/** No story has so many lines. */
const MOST = 200;

const keep = deed('ouviu', { k: key }, ({ k }) => {
  const { fs } = bag.missao;
  if (Object.keys(fs).length < MOST) fs[k] = 1;
});

export const heard = (k: string) => Object.hasOwn(bag.missao.fs, k);

/** From now on he knows it. */
export function hear(k: string): void {
  if (heard(k)) return;
  keep({ k });
  bag.missao.fs[k] = 1; // a guest's talk goes on before the host has answered
}

/** Older games kept it among the farm's counters. */
const OLD = /^(of_.+|tonicoOferta|tonicoFim|redeExplica|tunelTonico|valePerto|valeViu)$/;

const { missao } = SAVED;
if (missao) {
  SAVED.missao = {
    ...missao,
    load: (...saved) => {
      missao.load(...saved);
      const { stats } = profile;
      for (const k of Object.keys(stats).filter((k) => OLD.test(k))) {
        bag.missao.fs[k] = 1;
        delete stats[k];
      }
    },
  };
}

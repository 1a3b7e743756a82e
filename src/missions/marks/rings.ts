import { inside } from '../../farm/player';
import { parseSpotId } from '../../farm/use';
import { canSailToPort, falaGuest } from '../../places/neighbours/tonico';
import { portoItens } from '../../places/port/shops/selling';
import { FALA_BRAIN } from '../../places/speech/talking';
import { isMissionDone } from '../../places/story/mission';
import { anelOk } from '../../shell/controls/use/rings';
import { campStep } from '../chain/chain';
import { isNetInWater } from '../island/crab-net';
import { campPortaAberta } from '../island/moss-door';
import { aproxIlhaTem } from './heads';

const always = () => true;
/**
 * For each kind of spot: returns whether a ring on the ground marks it now. For the spot "porto_feira:2", the key is
 * `porto_feira` and the argument is '2'.
 */
export const RING_CONDITIONS: Record<string, (idSuffix: string) => boolean> = {
  mina: always,
  descer: always,
  saida: always,
  porta: always,
  porta_velha: always,
  barco_volta: always,
  ilha_barco: always,
  ilha_volta: always,
  fogao: always,
  quadro: always,
  barco: canSailToPort,
  cais_porta: campPortaAberta,
  viz: (id) => !!FALA_BRAIN[id]?.hasNews(),
  ilha_tonico: aproxIlhaTem,
  ilha_bau: () => campStep()?.kind === 'bau',
  ilha_rede: () => isMissionDone('reparo5') && !isNetInWater(),
  porto_feira: (i) => portoItens(Number(i)).length > 0,
};

anelOk.wrap((inner) => (spot) => {
  // Until a guest's missions have arrived from the host, the only rings on the farm are those of use points: marks on
  // the ground on which the player stands to use something. Only use points have the field `uso`.
  if (!inside.place && !('uso' in spot) && falaGuest()) return false;
  const idPrefix = spot.id.split(':')[0] ?? '';
  return Object.hasOwn(RING_CONDITIONS, idPrefix)
    ? !!RING_CONDITIONS[idPrefix]?.(parseSpotId(spot.id).idSuffix)
    : inner(spot);
});

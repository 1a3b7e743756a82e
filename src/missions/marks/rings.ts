import { inside } from '../../farm/player';
import { parseSpotId } from '../../farm/use';
import { falaGuest } from '../../places/neighbours/tonico';
import { portoItens } from '../../places/port/shops/selling';
import { canSailToPort } from '../../places/port/trips';
import { FALA_BRAIN } from '../../places/speech/talking';
import { isMissionDone } from '../../places/story/mission';
import { anelOk } from '../../shell/controls/use/rings';
import { campStep } from '../chain/chain';
import { isNetInWater } from '../island/crab-net';
import { campPortaAberta } from '../island/moss-door';
import { aproxIlhaTem } from './heads';

const always = () => true;
/**
 * Functions that tell whether a spot has a ring on the ground. The key is the part of the spot's id before the colon,
 * and the argument is the part after it.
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
  viz: (id) => !falaGuest() && !!FALA_BRAIN[id]?.hasNews(),
  ilha_tonico: aproxIlhaTem,
  ilha_bau: () => campStep()?.kind === 'bau',
  ilha_rede: () => isMissionDone('reparo5') && !isNetInWater(),
  porto_feira: (i) => portoItens(Number(i)).length > 0,
};

anelOk.wrap((inner) => (spot) => {
  // until a guest's missions have arrived from the host, the farm shows rings only at use points: these have `uso`
  if (!inside.place && !('uso' in spot) && falaGuest()) return false;
  const idPrefix = spot.id.split(':')[0] ?? '';
  return Object.hasOwn(RING_CONDITIONS, idPrefix)
    ? !!RING_CONDITIONS[idPrefix]?.(parseSpotId(spot.id).idSuffix)
    : inner(spot);
});

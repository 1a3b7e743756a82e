import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { effectForActingPlayer } from '../../engine/core/player-effects';
import { pointAbove } from '../../engine/core/points';
import { randomSource } from '../../engine/core/random';
import { integer, orDefault } from '../../engine/core/schemas';
import { plural } from '../../engine/core/texts';
import { onLeaveFarm, runLater } from '../../engine/core/timers';
import { banner } from '../../engine/effects/banner';
import { floatText } from '../../engine/effects/floaters';
import { noise } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { bag, give } from '../../farm/bag';
import { deed } from '../../farm/deed';
import { itemCountText } from '../../farm/items';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { AREA } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { ilhaRede } from '../../places/island/cast-net';
import { ilhaPescado } from '../../places/island/catch';
import { ilha } from '../../places/island/island';
import { falaGuest } from '../../places/neighbours/tonico';
import { falaSay } from '../../places/speech/say';
import { isMissionDone, MISSION_PROGRESS_FIELDS } from '../../places/story/mission';
import { createProgressBar } from './progress-label';
import { campIlhaSpk } from './tonico-away';

declare module '../../farm/money' {
  interface Counters {
    caranguejos: number;
  }
}

// The net of the island's fishing hut: five casts a day catch crabs and sometimes a big fish.

/** Casts per day. */
const REDE_MAX = 5;
/** Seconds that the net stays in the water. */
const REDE_SEC = 6;
/** Seconds from pulling the net out to getting the catch. */
const HAUL_TIME = 0.8;

interface DailyCasts {
  /** Day of the last cast. */
  day: number;
  /** Number of casts on that day. The saved game contains this short name. */
  n: number;
  /** True until the catch is collected. Loading a farm drops it: after a reload no net is in the water. */
  hasCatch?: boolean;
}

declare module '../../places/story/mission' {
  interface MissionProgress {
    /** The casts of the last day on which the player used the net ("rede"). */
    rd: DailyCasts;
  }
}

MISSION_PROGRESS_FIELDS.rd = orDefault(v.object({ day: integer(), n: integer() }), {
  day: 0,
  n: 0,
});

/** Number of casts made today. `rd` has those of the last day on which the net was used. */
const castsToday = () => (bag.missao.rd.day === game.day ? bag.missao.rd.n : 0);

/** Counts a cast of the net in `rd`. */
const recordCast = deed('rede_joga', {}, () => {
  const castCount = castsToday();
  if (!isMissionDone('reparo5') || castCount >= REDE_MAX) return;
  bag.missao.rd = { day: game.day, n: castCount + 1, hasCatch: true };
});

/**
 * Gives the player the crabs and fish that the net has caught, once for each cast. A guest's device measures how long the
 * net is in the water. The host can't check it: if its page was suspended, the cast and this request arrive together.
 */
const collectCatch = deed('rede_puxa', {}, () => {
  const { hasCatch, ...dailyCasts } = bag.missao.rd;
  if (!hasCatch) return;
  bag.missao.rd = dailyCasts;
  const randomZeroOrOne = (probability: number) => (randomSource.next() < probability ? 1 : 0);
  const crabs = 1 + randomZeroOrOne(0.55) + randomZeroOrOne(0.25);
  const robalos = randomZeroOrOne(0.25);
  const garoupas = randomZeroOrOne(0.08);
  give('caranguejo', crabs);
  give('robalo', robalos);
  give('garoupa', garoupas);
  reward('caranguejos', 0, crabs);
  showCatch(crabs, robalos, garoupas);
});

/** Shows the catch to the player who cast the net. */
const showCatch = effectForActingPlayer(
  'pescou',
  (caranguejo: number, robalo: number, garoupa: number): void => {
    const catches = Object.entries({ caranguejo, robalo, garoupa }).filter(
      ([, count]) => count > 0,
    );
    if (currentAreaIndex() === AREA.ilha)
      ilhaPescado(catches.flatMap(([item, count]) => Array<string>(count).fill(item)));
    ilhaRede('fora');
    const catchTexts = catches.map(([item, count]) => `+${itemCountText(count, item)}`);
    floatText(pointAbove(player.pos, 2.4), catchTexts.join(' · '), 'gold', 2.2);
    sfx.pickup();
    if (!garoupa) return;
    sfx.level();
    banner('Garoupa!', 'Um peixe enorme: a peixaria do porto paga muito bem');
  },
);

/** Seconds that this player's net has been in the water; null if it isn't. */
let netSecondsInWater: number | null = null;
onLeaveFarm(() => {
  netSecondsInWater = null;
  ilhaRede('fora');
});

export const isNetInWater = () => netSecondsInWater !== null;
/** Number of casts left today. */
export const castsLeft = () => (isMissionDone('reparo5') ? REDE_MAX - castsToday() : 0);

/** Uses the net on the island's pier, or tells the player why that isn't possible. */
export function campRedeUsa(): void {
  if (falaGuest()) toast('Só quem cuida da fazenda pesca na ilha.');
  else if (!isMissionDone('reparo5')) {
    toast('O ranchinho de pesca ainda não existe. Ajude o Tonico a consertar a ilha.');
  } else if (netSecondsInWater !== null) toast('A rede está na água: espere um pouquinho.');
  else {
    const castsAfterThis = REDE_MAX - castsToday() - 1;
    if (castsAfterThis < 0) refuseCast();
    else castNet(castsAfterThis);
  }
}

function refuseCast() {
  const tonico = campIlhaSpk();
  if (tonico) falaSay(tonico, 'rede_chega');
  toast('Por hoje chega de rede: amanhã tem mais caranguejo.');
}

function castNet(castsAfterThis: number) {
  recordCast({});
  netSecondsInWater = 0;
  ilhaRede('agua');
  noise(0.5, 0.12, 900, 1, 300);
  const remainingText = castsAfterThis
    ? `mais ${plural(castsAfterThis, 'lance', 'lances')} hoje`
    : 'o último lance de hoje';
  toast(`Rede na água! Espere um pouquinho… (${remainingText})`);
}

/** Counts the seconds that the net is in the water, then pulls it out. */
export function campRedeFrame(dt: number): void {
  if (netSecondsInWater === null || netSecondsInWater >= REDE_SEC) return;
  netSecondsInWater += dt;
  if (netSecondsInWater < REDE_SEC) return;
  ilhaRede('puxando');
  runLater(HAUL_TIME, () => {
    netSecondsInWater = null;
    collectCatch({});
  });
}

const showNetProgress = createProgressBar('caranguejo');

/** Shows a progress bar over the net while it is in the water. */
export function updateNetProgressBar(): void {
  const isShown =
    netSecondsInWater !== null && netSecondsInWater < REDE_SEC && currentAreaIndex() === AREA.ilha;
  showNetProgress(
    isShown ? pointAbove(ilha.netWaterPos, 1.6) : null,
    (netSecondsInWater ?? 0) / REDE_SEC,
  );
}

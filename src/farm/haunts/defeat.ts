import { hook } from '../../engine/core/hook';
import { over } from '../../engine/core/points';
import { burst } from '../../engine/effects/particles';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { XP } from '../experience';
import { countOf } from '../items';
import { earn, reward } from '../money';
import { farmText, newsTitle } from '../news';
import { alive, type Slime, slimes } from './haunt';
import type { SlimeKindDef } from './kinds';
import { queen } from './queen';

/** Smallest value of `dying` that counts as defeated. */
const BEGUN = 0.001;

/** Plays the typical sound of a kind. */
export function beastVoice({ wolf, ghost }: SlimeKindDef, out?: AudioNode | null): void {
  if (wolf) sfx.howl(out);
  else if (ghost) sfx.boo(out);
  else sfx.moan(out);
}

function fadeAway(s: Slime) {
  s.dying = BEGUN;
  s.wind = 0;
}

/** Defeats a haunt, and gives the player the reward. */
export const slimeDefeated = hook((s: Slime): void => {
  const { coins, goo, scale } = s.K;
  fadeAway(s);
  sfx.poof();
  beastVoice(s.K);
  if (coins > 0) earn(coins, 'gosmas');
  if (goo > 0) give('gosma', goo);
  const straw = goo > 0 ? `+${countOf(goo, 'gosma')} · ` : '';
  const high = 1.8 * Math.max(1, 0.8 * scale);
  farmText(s.pos, high, `Sumiu! ${straw}+${coins} moedas`, 'gold');
  if (s.kind === 'rainha') queenDefeated(s);
  else reward('gosmas', s.kind === 'mini' ? 1 : XP.gosma);
});

function queenDefeated(s: Slime) {
  reward('rainhas', 60);
  queen.s = null;
  for (const o of slimes) if (o.kind === 'mini' && alive(o)) fadeAway(o);
  newsTitle('O Lobisomem sumiu na névoa!', `+${s.K.coins} moedas · os fogos-fátuos se apagaram`);
  sfx.level();
  shake(0.5);
  burst(over(s.pos, 1), 0xffcf3d, 30, 5, 6, 1.2, 1.5);
}

import { hook } from '../../engine/core/hook';
import { pointAbove } from '../../engine/core/points';
import { burst } from '../../engine/effects/particles';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { XP } from '../experience';
import { itemCountText } from '../items';
import { earn, reward } from '../money';
import { newsTitle, showFarmText } from '../news';
import { isAlive, type Slime, slimes } from './haunt';
import type { SlimeKindDef } from './kinds';
import { queen } from './queen';

/** Smallest value of `dying` that counts as defeated. */
const DYING_START = 0.001;

/** Plays the typical sound of a kind. */
export function beastVoice({ wolf, ghost }: SlimeKindDef, out?: AudioNode | null): void {
  if (wolf) sfx.howl(out);
  else if (ghost) sfx.boo(out);
  else sfx.moan(out);
}

function startFading(haunt: Slime) {
  haunt.dying = DYING_START;
  haunt.wind = 0;
}

/** Defeats a haunt, and gives the player the reward. */
export const slimeDefeated = hook((haunt: Slime): void => {
  const { coins, goo, scale } = haunt.K;
  startFading(haunt);
  sfx.poof();
  beastVoice(haunt.K);
  if (coins > 0) earn(coins, 'gosmas');
  if (goo > 0) give('gosma', goo);
  const straw = goo > 0 ? `+${itemCountText(goo, 'gosma')} · ` : '';
  const height = 1.8 * Math.max(1, 0.8 * scale);
  showFarmText(haunt.pos, height, `Sumiu! ${straw}+${coins} moedas`, 'gold');
  if (haunt.kind === 'rainha') defeatQueen(haunt);
  else reward('gosmas', haunt.kind === 'mini' ? 1 : XP.gosma);
});

function defeatQueen(haunt: Slime) {
  reward('rainhas', 60);
  queen.s = null;
  for (const other of slimes) if (other.kind === 'mini' && isAlive(other)) startFading(other);
  newsTitle(
    'O Lobisomem sumiu na névoa!',
    `+${haunt.K.coins} moedas · os fogos-fátuos se apagaram`,
  );
  sfx.level();
  shake(0.5);
  burst(pointAbove(haunt.pos, 1), 0xffcf3d, 30, 5, 6, 1.2, 1.5);
}

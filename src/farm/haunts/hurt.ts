import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { later } from '../../engine/core/later';
import { over, type Pos } from '../../engine/core/points';
import { floatText } from '../../engine/effects/floaters';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { buffOn } from '../buffs';
import { bestFood } from '../eating';
import { toast } from '../page';
import { inside, player } from '../player';
import { faint } from '../sleep';

/** Seconds in which nothing else hurts him, and how fast he is thrown back, in m/s. */
const SPARED = 0.8;
const PUSH = 8;
/** Health at which he is told to eat. */
const LOW = 50;

/** What to do about little health was said since the page was opened. */
const told = { eat: false };

/** What he should do to eat, by the controls he has. */
export const eatHint = hook(
  (): string => 'Pouca vida! Clique no coração (ou Tab) e coma algo da mochila.',
);

/** A blow from a point hits the farmer of this device. */
export const hurtPlayer = hook((dmg: number, from: Pos): void => {
  if (player.invuln > 0 || game.state !== 'playing' || inside.indoors) return;
  const lost = buffOn('protecao') ? Math.round(dmg / 2) : dmg;
  player.hp = Math.max(0, player.hp - lost);
  player.invuln = SPARED;
  const dx = player.pos.x - from.x;
  const dz = player.pos.z - from.z;
  const far = Math.hypot(dx, dz);
  if (far > 0.001) player.kb.set((dx / far) * PUSH, 0, (dz / far) * PUSH);
  floatText(over(player.pos, 2.5), `-${lost}`, 'hurt');
  sfx.hurt();
  shake(0.3);
  if (player.hp <= 0) {
    faint();
    return;
  }
  if (told.eat || player.hp > LOW || !bestFood()) return;
  told.eat = true;
  later(0.7, () => {
    if (game.state === 'playing') toast(eatHint());
  });
});

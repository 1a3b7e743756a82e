import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { runLater } from '../../engine/core/later';
import { type Pos, pointAbove } from '../../engine/core/points';
import { floatText } from '../../engine/effects/floaters';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { buffOn } from '../buffs';
import { bestFood } from '../eating';
import { toast } from '../page';
import { inside, player } from '../player';
import { faint } from '../sleep';

/** Seconds after a hit in which the player can't be hit again. */
const INVULNERABLE_TIME = 0.8;
/** Speed at which a hit throws the player back, in metres per second. */
const PUSH_SPEED = 8;
/** Health at which the player is told to eat. */
const LOW_HEALTH = 50;

/** `eat`: the player has been told to eat since the page was loaded. */
const shownHints = { eat: false };

/** Returns the text that tells the player how to eat. It depends on the controls. */
export const eatHint = hook(
  (): string => 'Pouca vida! Clique no coração (ou Tab) e coma algo da mochila.',
);

/** Hits the player on this device with a blow that comes from a point. */
export const hurtPlayer = hook((dmg: number, from: Pos): void => {
  if (player.invuln > 0 || game.state !== 'playing' || inside.indoors) return;
  const lost = buffOn('protecao') ? Math.round(dmg / 2) : dmg;
  player.hp = Math.max(0, player.hp - lost);
  player.invuln = INVULNERABLE_TIME;
  const dx = player.pos.x - from.x;
  const dz = player.pos.z - from.z;
  const distance = Math.hypot(dx, dz);
  if (distance > 0.001)
    player.kb.set((dx / distance) * PUSH_SPEED, 0, (dz / distance) * PUSH_SPEED);
  floatText(pointAbove(player.pos, 2.5), `-${lost}`, 'hurt');
  sfx.hurt();
  shake(0.3);
  if (player.hp <= 0) {
    faint();
    return;
  }
  if (shownHints.eat || player.hp > LOW_HEALTH || !bestFood()) return;
  shownHints.eat = true;
  runLater(0.7, () => {
    if (game.state === 'playing') toast(eatHint());
  });
});

import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { type Pos, pointAbove } from '../../engine/core/points';
import { runLater } from '../../engine/core/timers';
import { floatText } from '../../engine/effects/floaters';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { buffOn } from '../buffs';
import { bestFood } from '../eating';
import { toast } from '../page';
import { inside, player } from '../player';
import { faint } from '../sleep';

/** Seconds after a hit during which the player can't be hit again. */
const INVULNERABLE_TIME = 0.8;
/** Speed at which a hit throws the player back, in metres per second. */
const PUSH_SPEED = 8;
/** Health at or below which a hint tells the player to eat. */
const LOW_HEALTH = 50;

/** The hint to eat is shown once, and not again until the page is reloaded. */
const eatHintState = { hasShownEatHint: false };

/** Damages the player on this device, and pushes them away from the attacker. */
export const hurtPlayer = hook((damage: number, attackerPos: Pos): void => {
  if (player.invulnerableTime > 0 || game.state !== 'playing' || inside.isAwayFromFarm) return;
  const lostHealth = buffOn('protecao') ? Math.round(damage / 2) : damage;
  player.hp = Math.max(0, player.hp - lostHealth);
  player.invulnerableTime = INVULNERABLE_TIME;
  const dx = player.pos.x - attackerPos.x;
  const dz = player.pos.z - attackerPos.z;
  const distance = Math.hypot(dx, dz);
  if (distance > 0.001)
    player.pushVelocity.set((dx / distance) * PUSH_SPEED, 0, (dz / distance) * PUSH_SPEED);
  floatText(pointAbove(player.pos, 2.5), `-${lostHealth}`, 'hurt');
  sfx.hurt();
  shake(0.3);
  if (player.hp <= 0) {
    faint();
    return;
  }
  if (eatHintState.hasShownEatHint || player.hp > LOW_HEALTH || !bestFood()) return;
  eatHintState.hasShownEatHint = true;
  runLater(0.7, () => {
    if (game.state === 'playing')
      toast('Pouca vida! Clique no coração (ou Tab) e coma algo da mochila.');
  });
});

import { attack, turnPlayerTo } from '../../farm/actions';
import { isAlive, type Slime, slimes } from '../../farm/haunts/haunt';
import { aimSwordAt } from '../../farm/haunts/sword';
import { player } from '../../farm/player';
import { PRESS_ACTIONS } from '../controls/act';
import { bodyUnder, FINDERS } from '../controls/targets';
import { touch } from '../controls/touch';
import { hasJustFought, noteStroke } from '../controls/use/fighting';

declare module '../controls/targets' {
  interface TargetKinds {
    haunt: { s: Slime };
  }
}

/** Radius of a haunt of normal size, in metres. */
const HAUNT_RADIUS = 0.5;
/** Height of a haunt of normal size, in metres. */
const HAUNT_HEIGHT = 1.9;
/** Extra radius and height for touch screens, in metres, since a finger is less precise. */
const TOUCH_MARGIN = 0.3;

/**
 * The haunt that was struck last. It stays a target for a moment after its end, so that the next press doesn't use what
 * stands behind it.
 */
let lastStruck: Slime | null = null;

/** With the sword in hand, a haunt comes before whatever stands beside or behind it. */
FINDERS.haunt = (_pt, pointer) => {
  if (!pointer || player.tool !== 'espada') return null;
  const candidates = slimes.filter(isAlive);
  if (lastStruck && !candidates.includes(lastStruck) && hasJustFought())
    candidates.push(lastStruck);
  const bodies = candidates.map((s) => ({ s, ...s.pos }));
  const margin = touch.on ? TOUCH_MARGIN : 0;
  const found = bodyUnder(pointer, bodies, ({ s: { K } }) => [
    HAUNT_RADIUS * K.scale + margin,
    HAUNT_HEIGHT * K.scale + margin,
  ]);
  return found && { kind: 'haunt', s: found.s, x: found.x, z: found.z };
};

PRESS_ACTIONS.haunt = {
  far: true,
  run: ({ s }) => {
    lastStruck = s;
    noteStroke();
    turnPlayerTo(s.pos.x, s.pos.z);
    if (isAlive(s)) aimSwordAt(s);
    attack();
  },
};

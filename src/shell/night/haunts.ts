import { attack, turnPlayerTo } from '../../farm/actions';
import { isAlive, type Slime, slimes } from '../../farm/haunts/haunt';
import { aimSwordAt } from '../../farm/haunts/sword';
import { player } from '../../farm/player';
import { PRESS_ACTIONS } from '../controls/act';
import { findThingUnderPointer, TARGET_FINDERS } from '../controls/targets';
import { touch } from '../controls/touch';
import { hasJustFought, recordSwordStroke } from '../controls/use/fighting';

declare module '../controls/targets' {
  interface TargetKinds {
    haunt: { haunt: Slime };
  }
}

/** Radius of a haunt (a creature that attacks at night) of normal size, in metres. */
const HAUNT_RADIUS = 0.5;
/** Height of a haunt of normal size, in metres. */
const HAUNT_HEIGHT = 1.9;
/** Extra radius and height for touch screens, in metres, since a finger is less precise. */
const TOUCH_MARGIN = 0.3;

/**
 * The haunt that was struck last. It stays a target for a moment after its defeat, so that the next press doesn't use
 * something behind it.
 */
let lastStruckHaunt: Slime | null = null;

/** Finds the haunt under the pointer, if the player holds the sword. Other tools are used on what stands behind it. */
TARGET_FINDERS.haunt = (_point, pointer) => {
  if (!pointer || player.tool !== 'espada') return null;
  const candidates = slimes.filter(isAlive);
  if (lastStruckHaunt && !candidates.includes(lastStruckHaunt) && hasJustFought())
    candidates.push(lastStruckHaunt);
  const hauntPositions = candidates.map((haunt) => ({ haunt, ...haunt.pos }));
  const margin = touch.on ? TOUCH_MARGIN : 0;
  const target = findThingUnderPointer(pointer, hauntPositions, ({ haunt: { def } }) => ({
    radius: HAUNT_RADIUS * def.scale + margin,
    height: HAUNT_HEIGHT * def.scale + margin,
  }));
  return target && { kind: 'haunt', haunt: target.haunt, x: target.x, z: target.z };
};

PRESS_ACTIONS.haunt = {
  worksFromAfar: true,
  run: ({ haunt }) => {
    lastStruckHaunt = haunt;
    recordSwordStroke();
    turnPlayerTo(haunt.pos.x, haunt.pos.z);
    if (isAlive(haunt)) aimSwordAt(haunt);
    attack();
  },
};

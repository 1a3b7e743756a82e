import { attack, faceTo } from '../../farm/actions';
import { alive, type Slime, slimes } from '../../farm/haunts/haunt';
import { swordMeans } from '../../farm/haunts/sword';
import { player } from '../../farm/player';
import { PRESSES } from '../controls/act';
import { bodyUnder, FINDERS } from '../controls/targets';
import { touch } from '../controls/touch';
import { hasJustFought, noteStroke } from '../controls/use/fighting';

declare module '../controls/targets' {
  interface TargetKinds {
    haunt: { s: Slime };
  }
}

/** Radius of a haunt of normal size, in metres. */
const WIDE = 0.5;
/** Height of a haunt of normal size, in metres. */
const TALL = 1.9;
/** Extra radius and height for touch screens, in metres, since a finger is less precise. */
const FINGER = 0.3;

/**
 * The haunt that was struck last. It stays a target for a moment after its end, so that the next press doesn't use what
 * stands behind it.
 */
let last: Slime | null = null;

/** With the sword in hand, a haunt comes before whatever stands beside or behind it. */
FINDERS.haunt = (_pt, pointer) => {
  if (!pointer || player.tool !== 'espada') return null;
  const here = slimes.filter(alive);
  if (last && !here.includes(last) && hasJustFought()) here.push(last);
  const bodies = here.map((s) => ({ s, ...s.pos }));
  const more = touch.on ? FINGER : 0;
  const found = bodyUnder(pointer, bodies, ({ s: { K } }) => [
    WIDE * K.scale + more,
    TALL * K.scale + more,
  ]);
  return found && { kind: 'haunt', s: found.s, x: found.x, z: found.z };
};

PRESSES.haunt = {
  far: true,
  run: ({ s }) => {
    last = s;
    noteStroke();
    faceTo(s.pos.x, s.pos.z);
    if (alive(s)) swordMeans(s);
    attack();
  },
};

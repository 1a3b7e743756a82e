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

/** Radius and height of a haunt of the usual size, in metres, and what a fingertip covers beside it. */
const WIDE = 0.5;
const TALL = 1.9;
const FINGER = 0.3;

/** Whom a press last struck: the next one, a moment after his end, isn't meant for the stall behind him. */
let last: Slime | null = null;

/** With the sword in hand whoever haunts the farm comes before all that stands beside or behind him. */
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

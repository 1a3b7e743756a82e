import { attack, faceTo } from '../../farm/actions';
import { alive, type Slime, slimes } from '../../farm/haunts/haunt';
import { swordMeans } from '../../farm/haunts/sword';
import { player } from '../../farm/player';
import { PRESSES } from '../controls/act';
import { bodyUnder, FINDERS } from '../controls/targets';
import { touch } from '../controls/touch';

declare module '../controls/targets' {
  interface TargetKinds {
    haunt: { s: Slime };
  }
}

/** Radius and height of a haunt of the usual size, in metres, and what a fingertip covers beside it. */
const WIDE = 0.5;
const TALL = 1.9;
const FINGER = 0.3;

/** With the sword in hand whoever haunts the farm comes before all that stands beside or behind him. */
FINDERS.haunt = (_pt, pointer) => {
  if (!pointer || player.tool !== 'espada') return null;
  const bodies = slimes.filter(alive).map((s) => ({ s, ...s.pos }));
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
    faceTo(s.pos.x, s.pos.z);
    swordMeans(s);
    attack();
  },
};

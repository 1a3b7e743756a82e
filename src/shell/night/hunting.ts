import { plural } from '../../engine/core/texts';
import { attack, onImpact, startAct } from '../../farm/actions';
import { buffOn } from '../../farm/buffs';
import type { Deer } from '../../farm/deer/deer';
import { carcassNear, deerUnderMouse, hitDeer, useCarcass } from '../../farm/deer/hunting';
import { keyOf, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { PRESS_ACTIONS } from '../controls/act';
import { runWhenFree } from '../controls/in-turn';
import { FINDERS } from '../controls/targets';
import { USES } from '../controls/use/uses';

declare module '../controls/targets' {
  interface TargetKinds {
    deer: { d: Deer };
  }
}

FINDERS.deer = (_pt, pointer) => {
  const deer = pointer && deerUnderMouse(pointer.x, pointer.y);
  if (!deer) return null;
  // the player must stand closer to strike with the sword than with a tool
  const pad = player.tool === 'espada' ? 0.3 : 0.6;
  const at = { kind: 'deer', d: deer, x: deer.pos.x, z: deer.pos.z, r: 0.9, pad } as const;
  if (deer.dead) {
    const left = plural(deer.carcass, 'golpe', 'golpes');
    return { ...at, label: 'Cervo abatido', sub: `Machado: tirar carne e couro (${left})` };
  }
  const label = deer.buck ? 'Cervo' : 'Cerva';
  return { ...at, label, sub: 'Abata com espada, machado ou picareta' };
};

/** Tools that can hurt a deer. */
const WEAPONS: ReadonlySet<string> = new Set(['espada', 'machado', 'picareta']);

PRESS_ACTIONS.deer = {
  run: ({ d }) => {
    if (d.dead) {
      useCarcass(d);
      return;
    }
    const { tool } = player;
    if (!WEAPONS.has(tool)) {
      toast(`Pegue a espada${keyOf('espada')}, o machado ou a picareta para abater.`);
    } else if (tool === 'espada') attack(d.pos);
    else {
      startAct(tool, d.pos.x, d.pos.z);
      onImpact(() => hitDeer(d, buffOn('forca') ? 24 : 12));
    }
  },
};

/** Distance in metres within which the Use action reaches a carcass. */
const CARCASS_REACH = 2.6;

USES.carcass = () => {
  const deer = carcassNear(CARCASS_REACH);
  const held = player.tool === 'machado' || player.tool === 'espada';
  return deer && { verb: 'Carne', held, use: () => runWhenFree(() => useCarcass(deer), deer.pos) };
};

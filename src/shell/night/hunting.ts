import { plural } from '../../engine/core/texts';
import { attack, onImpact, startAct } from '../../farm/actions';
import { buffOn } from '../../farm/buffs';
import type { Deer } from '../../farm/deer/deer';
import { butcherWithHeldTool, carcassNear, deerUnderMouse, hitDeer } from '../../farm/deer/hunting';
import { keyOf, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { PRESS_ACTIONS } from '../controls/act';
import { TARGET_FINDERS } from '../controls/targets';
import { USE_ACTION_FINDERS } from '../controls/use/action-finders';
import { runWhenPlayerIsFree } from '../controls/waiting-actions';

declare module '../controls/targets' {
  interface TargetKinds {
    deer: { deer: Deer };
  }
}

TARGET_FINDERS.deer = (_point, pointer) => {
  const deer = pointer && deerUnderMouse(pointer.x, pointer.y);
  if (!deer) return null;
  // the player must stand closer to strike with the sword than with a tool
  const extraReach = player.tool === 'espada' ? 0.3 : 0.6;
  const target = {
    kind: 'deer',
    deer,
    x: deer.pos.x,
    z: deer.pos.z,
    ringRadius: 0.9,
    extraReach,
  } as const;
  if (deer.isDead) {
    const cutsText = plural(deer.cutsLeft, 'golpe', 'golpes');
    return {
      ...target,
      label: 'Cervo abatido',
      detail: `Machado: tirar carne e couro (${cutsText})`,
    };
  }
  const label = deer.hasAntlers ? 'Cervo' : 'Cerva';
  return { ...target, label, detail: 'Abata com espada, machado ou picareta' };
};

/** Tools that can hurt a deer. */
const HUNTING_TOOLS: ReadonlySet<string> = new Set(['espada', 'machado', 'picareta']);

PRESS_ACTIONS.deer = {
  run: ({ deer }) => {
    if (deer.isDead) {
      butcherWithHeldTool(deer);
      return;
    }
    const { tool } = player;
    if (!HUNTING_TOOLS.has(tool)) {
      toast(`Pegue a espada${keyOf('espada')}, o machado ou a picareta para abater.`);
    } else if (tool === 'espada') attack(deer.pos);
    else {
      startAct(tool, deer.pos.x, deer.pos.z);
      onImpact(() => hitDeer(deer, buffOn('forca') ? 24 : 12));
    }
  },
};

/** Distance in metres within which the Use action reaches a carcass. */
const CARCASS_REACH = 2.6;

USE_ACTION_FINDERS.carcass = () => {
  const deer = carcassNear(CARCASS_REACH);
  const usesHeldItem = player.tool === 'machado' || player.tool === 'espada';
  return (
    deer && {
      buttonLabel: 'Carne',
      usesHeldItem,
      use: () => runWhenPlayerIsFree(() => butcherWithHeldTool(deer), deer.pos),
    }
  );
};

import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { rocks } from '../../engine/world/rocks';
import { trees } from '../../engine/world/trees';
import { attack, turnPlayerTo } from '../../farm/actions';
import { getTile, tillBlock } from '../../farm/beds';
import { netMode } from '../../farm/deed';
import { type TileLook, useOnTile } from '../../farm/field-work';
import { keyOf, toast } from '../../farm/page';
import { CLICK_REACH, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import { useAxe, usePickaxe } from '../../farm/woodwork';
import { runWhenFree } from './in-turn';
import { distTo, isOffMark, type Target, type TargetKinds } from './targets';

/** What a click on one kind of target does. */
interface PressAction<T> {
  run(tg: T): void;
  /** works from any distance */
  far?: boolean;
  /** changes the shared farm: for a guest, the host checks the distance */
  shared?: boolean;
  /** works the same on a visit to another player's farm */
  visit?: true;
  /** the tool it needs, and the message that asks for it */
  tool?: [item: string, ask: (key: string) => string];
}

/** True if the player holds the sword and there is nothing to harvest on the square. */
const isSwordStroke = (s: TileLook) => player.tool === 'espada' && s !== 'ripe';

/** Uses the held item on a square of the field. */
export function useHeldItem(square: { i: number; j: number; s: TileLook }): void {
  if (isSwordStroke(square.s)) attack();
  else useOnTile(square);
}

/** What a click does, by kind of target. Modules in upper layers add theirs. */
export const PRESS_ACTIONS: { [K in keyof TargetKinds]?: PressAction<Target<K>> } = {
  spot: {
    run: ({ id, x, z }) => {
      turnPlayerTo(x, z);
      useSpot(id);
    },
  },
  tree: {
    tool: ['machado', (key) => `Pegue o machado${key} para cortar.`],
    shared: true,
    visit: true,
    run: ({ tr }) => void useAxe({ n: trees.indexOf(tr) }),
  },
  rock: {
    tool: ['picareta', (key) => `Pegue a picareta${key} para quebrar.`],
    shared: true,
    visit: true,
    run: ({ rk }) => void usePickaxe({ n: rocks.indexOf(rk) }),
  },
  tile: { run: ({ i, j, s }) => useHeldItem({ i, j, s }) },
  ground: {
    far: true,
    visit: true,
    run: () => {
      if (player.tool === 'espada') attack();
    },
  },
};

/** True if the player holds the tool; otherwise shows which one is needed. */
function checkTool(tool: PressAction<unknown>['tool']): boolean {
  if (!tool || player.tool === tool[0]) return true;
  toast(tool[1](keyOf(tool[0])));
  return false;
}

/** Called when the sword's key or button goes down and up: charged strokes begin and end here. */
export const swordPress = hook((): void => runWhenFree(attack));
export const swordRelease = hook((): void => {});

/**
 * Returns the message for a target out of reach. If the ground can't be tilled at all, it says so instead, since coming
 * closer wouldn't help.
 */
function tooFarMessage(tg: Target): string {
  const never = tg.kind === 'tile' && player.tool === 'enxada' && !getTile(tg.i, tg.j)?.soil;
  const block = never && tillBlock(tg.i, tg.j);
  return block ? `${block}.` : 'Chegue mais perto.';
}

/** Does what a click on a target does, or says why it isn't possible. */
export const act = hook((tg: Target): void => {
  const press = PRESS_ACTIONS[tg.kind] as PressAction<Target> | undefined;
  if (!press || game.state !== 'playing' || player.act) return;
  const { tool, run } = press;
  const strikes = tg.kind === 'tile' && isSwordStroke(tg.s);
  const far = press.far || strikes || isOffMark(tg) || (press.shared && netMode() === 'guest');
  if (!far && distTo(tg) > CLICK_REACH) toast(tooFarMessage(tg));
  else if (checkTool(tool)) run(tg);
});

import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { rocks } from '../../engine/world/rocks';
import { trees } from '../../engine/world/trees';
import { attack, faceTo, onImpact, startAct } from '../../farm/actions';
import { coopSend, type GuestAction, netMode } from '../../farm/deed';
import { useOnTile } from '../../farm/field-work';
import { keyOf, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { useSpot } from '../../farm/use';
import { chopTree, mineRock } from '../../farm/woodwork';
import { inTurn } from './in-turn';
import { distTo, REACH, type Target, type TargetKinds } from './targets';

/** What a click on one kind of target does. */
interface Deed<T> {
  run(tg: T): void;
  /** works from anywhere */
  far?: boolean;
  /** the tool it takes, and how the farmer asks for it */
  tool?: [item: string, ask: (key: string) => string];
  /** what a guest asks the host for, instead of acting; the host looks whether he reaches it */
  wish?: (tg: T) => GuestAction;
}

/** Rooms further up add the deeds for their kinds of targets. */
export const DEEDS: { [K in keyof TargetKinds]?: Deed<Target<K>> } = {
  spot: {
    run: ({ id, x, z }) => {
      faceTo(x, z);
      useSpot(id);
    },
  },
  tree: {
    tool: ['machado', (key) => `Pegue o machado${key} para cortar.`],
    wish: ({ tr }) => ({ a: 'tree', n: trees.indexOf(tr) }),
    run: ({ tr, x, z }) => {
      startAct('machado', x, z);
      onImpact(() => chopTree(tr));
    },
  },
  rock: {
    tool: ['picareta', (key) => `Pegue a picareta${key} para quebrar.`],
    wish: ({ rk }) => ({ a: 'rock', n: rocks.indexOf(rk) }),
    run: ({ rk, x, z }) => {
      startAct('picareta', x, z);
      onImpact(() => mineRock(rk));
    },
  },
  tile: { run: ({ i, j }) => useOnTile(i, j) },
  ground: {
    far: true,
    run: () => {
      if (player.tool === 'espada') attack();
    },
  },
};

function holds(tool: Deed<unknown>['tool']): boolean {
  if (!tool || player.tool === tool[0]) return true;
  toast(tool[1](keyOf(tool[0])));
  return false;
}

/** The sword's key goes down and up: strokes that are charged begin and end here. */
export const swordPress = hook((): void => inTurn(attack));
export const swordRelease = hook((): void => {});

/** Does with a target what the farmer can, or says why he can't. */
export const act = hook((tg: Target): void => {
  const deed = DEEDS[tg.kind] as Deed<Target> | undefined;
  if (!deed || game.state !== 'playing' || player.act) return;
  const { far, tool, wish, run } = deed;
  if (wish && netMode() === 'guest') {
    if (holds(tool)) coopSend(wish(tg));
    return;
  }
  if (!far && distTo(tg) > REACH) {
    toast('Chegue mais perto.');
    return;
  }
  if (holds(tool) && (!tool || toolReady(tool[0]))) run(tg);
});

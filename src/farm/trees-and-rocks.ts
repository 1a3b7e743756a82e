import './sounds';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { type Pos, pointAbove } from '../engine/core/points';
import { countWithName } from '../engine/core/texts';
import { floatText } from '../engine/effects/floaters';
import { burst } from '../engine/effects/particles';
import { shake } from '../engine/effects/shake';
import { sfx } from '../engine/sound/sfx';
import { startTreeFall } from '../engine/world/falling-trees';
import { flushRocks, type Rock, rockRadius, rocks, setRockStage } from '../engine/world/rocks';
import { flushTrees, setTreeStage, type Tree, treeRadius, trees } from '../engine/world/trees';
import { canStartAct, onImpact, startAct } from './actions';
import { give } from './bag';
import { buffOn } from './buffs';
import { deed, wholeNumberSchema } from './deed';
import { XP } from './experience';
import { defineVisitorHelp, reportVisitorHelp } from './help';
import { reward } from './money';
import { toast } from './page';
import { CLICK_REACH, distanceToPlayer, player } from './player';
import { toolPower, toolReady, toolWear } from './tools';

/** Seconds for which a tree or rock shakes after a blow. */
const SHAKE_TIME = 0.25;

/** Returns how much wood a felled tree gives. */
export const woodYield = (tree: Tree) => (tree.pine ? 3 : 4);
/** Returns how many stones a broken rock gives. */
export const stoneYield = (rock: Rock) => (rock.isBig ? 3 : 2);

/**
 * Damages a tree. Returns how much wood it gives if this blow fells it, else 0. `from` is the position of the attacker.
 */
export function damageTree(tree: Tree, power: number, from: Pos): number {
  tree.hp -= power;
  tree.shake = SHAKE_TIME;
  if (tree.hp > 0) return 0;
  startTreeFall(tree, from);
  setTreeStage(tree, 'stump');
  flushTrees();
  const leafColour = tree.pine ? 0x2f6b3a : 0x6aa140;
  burst(pointAbove(tree, 2.5 * tree.size), leafColour, 22, 3.5, 3, 0.9, 1.4);
  return woodYield(tree);
}

/** Damages a rock. Returns how many stones it gives if this blow breaks it, else 0. */
export function damageRock(rock: Rock, power: number): number {
  rock.hp -= power;
  rock.shake = SHAKE_TIME;
  if (rock.hp > 0) return 0;
  setRockStage(rock, 'gone');
  flushRocks();
  burst(pointAbove(rock, 0.4), 0x8d8a83, 16, 3.5, 4, 0.7, 1.2);
  return stoneYield(rock);
}

/**
 * Lets visitors fell trees and remove stumps for the farm's owner. The key is the tree's index, followed by ":toco" for
 * a stump.
 */
const treeFellingHelp = defineVisitorHelp('arvore', {
  apply: (key, giveToOwner) => {
    const [index, stumpSuffix] = key.split(':');
    const tree = trees[Number(index)];
    if (!tree?.reach || tree.stage !== (stumpSuffix ? 'stump' : 'tree')) return 0;
    const woodCount = stumpSuffix ? 1 : woodYield(tree);
    setTreeStage(tree, stumpSuffix ? 'gone' : 'stump');
    flushTrees();
    giveToOwner('madeira', woodCount);
    return woodCount;
  },
  ownerMessage: 'goods',
});

const rockBreakingHelp = defineVisitorHelp('pedra', {
  apply: (index, giveToOwner) => {
    const rock = rocks[Number(index)];
    if (rock?.stage !== 'rock') return 0;
    setRockStage(rock, 'gone');
    flushRocks();
    giveToOwner('pedra', stoneYield(rock));
    return stoneYield(rock);
  },
  ownerMessage: 'goods',
});

/** Returns the point from which wood chips fly. It is in front of the tree, because the leaves would hide them. */
const woodChipOrigin = ({ x, z }: Tree) => ({
  x: x + clamp(player.pos.x - x, -0.6, 0.6),
  y: 1,
  z: z + 0.8,
});

/** Returns how much damage one blow with a tool does to a tree or rock. */
export const blowDamage = (tool: string) => (buffOn('forca') ? 2 : 1) * toolPower(tool);

/** Hits a tree once with the axe. */
export const chopTree = hook((tree: Tree): void => {
  if (tree.stage === 'gone' || !toolReady('machado')) return;
  if (tree.stage === 'sapling') {
    toast('É uma muda. Deixe crescer para cortar.');
    return;
  }
  if (tree.stage === 'stump') {
    pullStump(tree);
    return;
  }
  const woodCount = damageTree(tree, blowDamage('machado'), player.pos);
  sfx.chop();
  toolWear('machado');
  burst(woodChipOrigin(tree), 0xc9a46a, 5, 2.5, 3, 0.4);
  if (!woodCount) return;
  give('madeira', woodCount);
  sfx.timber();
  shake(0.15);
  reward('arvores', XP.arvore);
  floatText(pointAbove(tree, 2), `+${countWithName(woodCount, 'madeira')}`, 'gold');
  reportVisitorHelp(treeFellingHelp, trees.indexOf(tree), { m: woodCount });
});

function pullStump(tree: Tree) {
  setTreeStage(tree, 'gone');
  flushTrees();
  give('madeira', 1);
  sfx.chop();
  burst(pointAbove(tree, 0.3), 0x8a6440, 10, 2.5, 3, 0.5);
  floatText(pointAbove(tree, 1.2), '+1 madeira · toco arrancado', 'info');
  reportVisitorHelp(treeFellingHelp, `${trees.indexOf(tree)}:toco`, { m: 1 });
}

/** Hits a rock once with the pickaxe. */
export const mineRock = hook((rock: Rock): void => {
  if (rock.stage === 'gone' || !toolReady('picareta')) return;
  const stoneCount = damageRock(rock, blowDamage('picareta'));
  sfx.pick();
  toolWear('picareta');
  burst(pointAbove(rock, 0.5), 0xb8b2a5, 6, 2.5, 3, 0.4);
  if (!stoneCount) return;
  give('pedra', stoneCount);
  shake(0.12);
  sfx.fall();
  reward('pedras', XP.pedra);
  floatText(pointAbove(rock, 1.2), `+${countWithName(stoneCount, 'pedra')}`, 'gold');
  reportVisitorHelp(rockBreakingHelp, rocks.indexOf(rock), { m: stoneCount });
});

/**
 * Uses a tool on a thing, if it is within reach. `onHit` runs when the tool hits.
 */
export function strikeAt(
  tool: string,
  thing: Pos | undefined,
  thingRadius: number,
  onHit: () => void,
) {
  if (!thing || !canStartAct()) return;
  if (distanceToPlayer(thing) - thingRadius > CLICK_REACH) {
    toast('Chegue mais perto.');
    return;
  }
  if (!toolReady(tool)) return;
  startAct(tool, thing.x, thing.z);
  onImpact(onHit);
}

/** Uses the axe on the tree with this index. */
export const useAxe = deed('tree', { n: wholeNumberSchema }, ({ n: index }) => {
  const tree = trees[index];
  strikeAt('machado', tree, tree ? treeRadius(tree) : 0, () => tree && chopTree(tree));
});
useAxe.visitorAccess = true;

/** Uses the pickaxe on the rock with this index. */
export const usePickaxe = deed('rock', { n: wholeNumberSchema }, ({ n: index }) => {
  const rock = rocks[index];
  strikeAt('picareta', rock, rock ? rockRadius(rock) : 0, () => rock && mineRock(rock));
});
usePickaxe.visitorAccess = true;

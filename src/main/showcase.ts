import { Color, type MeshBasicMaterial } from 'three';
import { game } from '../engine/core/game';
import { fog, hemi, stage, sun } from '../engine/core/stage';
import type { CropKey } from '../engine/world/crop-kinds';
import { containsPoint } from '../engine/world/land';
import { flushRocks, rocks, setRockStage } from '../engine/world/rocks';
import { flushTrees, setTreeStage, trees } from '../engine/world/trees';
import { addAnimal } from '../farm/animals/animals';
import { createTilledBed } from '../farm/beds';
import { addBuilding } from '../farm/building/building';
import { player } from '../farm/player';

// The farm behind the start screen: some weeks old, on a clear morning. Loading the player's farm clears it.

/** Nine in the morning, in seconds since the game's day began. */
const NINE_O_CLOCK = 116;

/** Area between the camera and the crops where trees and rocks are removed. */
const CLEARED_AREA = { x0: -10, x1: 10, z0: -4, z1: 11 };

/** The crop of each row of beds, from the house to the camera: tall ones stand behind low ones. */
const CROP_ROWS: readonly CropKey[] = ['girassol', 'milho', 'tomate', 'abobora', 'morango'];

interface TreeOrRock {
  x: number;
  z: number;
  stage: string;
}
const isInClearedArea = (treeOrRock: TreeOrRock) => containsPoint(CLEARED_AREA, treeOrRock);

function removeTreesAndRocks() {
  for (const tree of trees.filter(isInClearedArea)) setTreeStage(tree, 'gone');
  for (const rock of rocks.filter(isInClearedArea)) setRockStage(rock, 'gone');
  flushTrees();
  flushRocks();
}

function plantCropRows() {
  CROP_ROWS.forEach((crop, row) => {
    for (let column = -3; column <= 0; column++)
      createTilledBed(column, row - 1, { isWatered: true, crop, grownTime: 1e4 });
  });
}

function addHens() {
  const { id } = addBuilding('galinheiro', 5.2, -0.6);
  for (const [x, z] of [
    [3.3, 4.6],
    [4.6, 4],
    [5.5, 5.2],
  ] as const)
    addAnimal('galinha', x, z, false, id);
}

/** Places the farmer among the hens, facing the camera, and sets the time. */
function placeFarmerAndSetTime() {
  game.timeOfDay = NINE_O_CLOCK;
  player.pos.set(2.1, 0, 3.3);
  player.yaw = player.targetYaw = -0.05;
}

/** Colour of sky and fog on the start screen. */
const SKY_COLOUR = new Color(0xb4e1f7);

/** On the start screen, makes the light brighter and the sky clearer than the time of day would. */
export function brightenStartScreen(): void {
  if (game.state !== 'menu') return;
  fog.color.copy(SKY_COLOUR);
  (stage.sky?.material as MeshBasicMaterial | undefined)?.color.copy(SKY_COLOUR);
  sun.intensity *= 1.3;
  hemi.intensity *= 1.12;
}

/** Functions that build the farm behind the start screen, each short enough not to block the page. */
export const START_SCREEN_FARM_STEPS = [
  removeTreesAndRocks,
  plantCropRows,
  addHens,
  placeFarmerAndSetTime,
];

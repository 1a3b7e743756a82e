import { Group } from 'three';
import { add } from '../../engine/core/meshes';
import { gBox, gCyl } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { mergeModel } from '../../engine/models/merge';
import { mats } from '../../engine/models/palette';
import { signMat } from '../../engine/models/signs';
import { queueWorldBuild } from '../../engine/world/build';
import { SEA } from '../../engine/world/sea';

/** Builds a signpost with the same text on both sides. */
function buildPierSign(): Group {
  const group = new Group();
  const { darkWood, plank } = mats();
  add(group, gCyl(0.07, 0.08, 1.6, 8), darkWood, 0, 0.8, 0);
  add(group, gBox(2.1, 0.46, 0.15), plank, 0, 1.5, 0);
  const textMaterial = signMat('Barco para o porto', 360, 80, '#c99a5e', '#4a2a12');
  for (const side of [-1, 1]) {
    const textBoard = add(group, gBox(2, 0.4, 0.02), textMaterial, 0, 1.5, 0.08 * side, false);
    if (side < 0) textBoard.rotation.y = Math.PI;
  }
  return mergeModel(group);
}

/** How far the sign stands in front of the pier's first board, in metres. */
const DISTANCE_BEFORE_PIER = 1.6;
/** How far the sign stands to the side of the pier's middle line, in metres. */
const DISTANCE_BESIDE_PIER = 2.1;

queueWorldBuild(() => {
  const { pierAngle, pierStart } = SEA;
  const directionX = Math.cos(pierAngle);
  const directionZ = Math.sin(pierAngle);
  const distanceFromCentre = pierStart - DISTANCE_BEFORE_PIER;
  const sign = buildPierSign();
  sign.position.set(
    directionX * distanceFromCentre - directionZ * DISTANCE_BESIDE_PIER,
    0,
    directionZ * distanceFromCentre + directionX * DISTANCE_BESIDE_PIER,
  );
  sign.rotation.y = Math.atan2(-directionX, -directionZ); // faces the land
  scene.add(sign);
});

import { BufferGeometry, DoubleSide, Float32BufferAttribute, Group, Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { add, stdMat } from '../../engine/core/meshes';
import { view } from '../../engine/core/page';
import { gBox, gCyl, sharedGeometry } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats } from '../../engine/models/palette';

/** Geometry of a quarter of the kite's paper, between its sticks. */
const kiteQuarterGeometry = (x: number, y: number) =>
  sharedGeometry(`kite${x},${y}`, () => {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', new Float32BufferAttribute([0, 0, 0, x, 0.1, 0, 0, y, 0], 3));
    geometry.computeVertexNormals();
    return geometry;
  });

/** Builds the paper kite with a tail of ribbons. Its upper tip points to +y. */
function buildPaperKite(): Group {
  const kite = new Group();
  const paperMaterial = (colour: number) =>
    stdMat(colour, { side: DoubleSide, emissive: colour, emissiveIntensity: 0.25 });
  const redPaper = paperMaterial(0xe5473a);
  const yellowPaper = paperMaterial(0xf7cf3d);
  add(kite, kiteQuarterGeometry(0.55, 0.62), redPaper);
  add(kite, kiteQuarterGeometry(-0.55, 0.62), yellowPaper);
  add(kite, kiteQuarterGeometry(0.55, -0.78), yellowPaper);
  add(kite, kiteQuarterGeometry(-0.55, -0.78), redPaper);
  add(kite, gBox(0.03, 1.4, 0.02), mats().wood, 0, -0.08, 0.015, false);
  add(kite, gBox(1.1, 0.03, 0.02), mats().wood, 0, 0.1, 0.015, false);
  for (let i = 0; i < 7; i++) {
    const ribbon = add(
      kite,
      gBox(0.24, 0.09, 0.015),
      i % 2 ? redPaper : yellowPaper,
      0,
      0,
      0,
      false,
    );
    ribbon.position.set(0.16 * Math.sin(1.1 * i), -0.92 - 0.2 * i, 0.05 * i);
    ribbon.rotation.z = 0.5 * Math.cos(1.1 * i);
  }
  return mergeModel(kite);
}

const handPos = new Vector3();
const handToKite = new Vector3();
const UP_DIRECTION = new Vector3(0, 1, 0);

/**
 * Flies a kite over the village, on a string that ends in the holder's hand. Call the returned function in each frame.
 */
export function flyKite(parent: Group, holder: Group) {
  const kite = buildPaperKite();
  const stringMesh = add(new Group(), gCyl(0.008, 0.008, 1, 4), stdMat(0xf6f0e0), 0, 0, 0, false);
  parent.add(kite, stringMesh);
  return () => {
    const time = view.prefersReducedMotion ? 0 : game.time;
    holder.getWorldPosition(handPos).sub(parent.position);
    const sway = Math.sin(0.6 * time) + 0.4 * Math.sin(1.7 * time);
    kite.position.set(
      handPos.x + 3.1 + 0.7 * sway,
      handPos.y + 5.2 + 0.35 * Math.sin(0.9 * time + 1),
      handPos.z - 3.4 + 0.3 * Math.cos(0.7 * time),
    );
    kite.rotation.set(0.35, 0.25 * sway, -0.3 - 0.22 * Math.cos(0.6 * time));
    handToKite.copy(kite.position).sub(handPos);
    stringMesh.position.copy(handPos).addScaledVector(handToKite, 0.5);
    stringMesh.scale.y = handToKite.length();
    stringMesh.quaternion.setFromUnitVectors(UP_DIRECTION, handToKite.normalize());
  };
}

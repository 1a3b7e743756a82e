import { BufferGeometry, DoubleSide, Float32BufferAttribute, Group, Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { add, stdMat } from '../../engine/core/meshes';
import { view } from '../../engine/core/page';
import { gBox, gCyl, sharedGeometry } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats } from '../../engine/models/palette';

/** Geometry of a quarter of the kite's paper, between its sticks. */
const quarter = (x: number, y: number) =>
  sharedGeometry(`kite${x},${y}`, () => {
    const sheet = new BufferGeometry();
    sheet.setAttribute('position', new Float32BufferAttribute([0, 0, 0, x, 0.1, 0, 0, y, 0], 3));
    sheet.computeVertexNormals();
    return sheet;
  });

/** Builds the paper kite with a tail of ribbons. Its upper tip points to +y. */
function paperKite(): Group {
  const kite = new Group();
  const paper = (colour: number) =>
    stdMat(colour, { side: DoubleSide, emissive: colour, emissiveIntensity: 0.25 });
  const red = paper(0xe5473a);
  const yellow = paper(0xf7cf3d);
  add(kite, quarter(0.55, 0.62), red);
  add(kite, quarter(-0.55, 0.62), yellow);
  add(kite, quarter(0.55, -0.78), yellow);
  add(kite, quarter(-0.55, -0.78), red);
  add(kite, gBox(0.03, 1.4, 0.02), mats().wood, 0, -0.08, 0.015, false);
  add(kite, gBox(1.1, 0.03, 0.02), mats().wood, 0, 0.1, 0.015, false);
  for (let k = 0; k < 7; k++) {
    const bow = add(kite, gBox(0.24, 0.09, 0.015), k % 2 ? red : yellow, 0, 0, 0, false);
    bow.position.set(0.16 * Math.sin(1.1 * k), -0.92 - 0.2 * k, 0.05 * k);
    bow.rotation.z = 0.5 * Math.cos(1.1 * k);
  }
  return mergeModel(kite);
}

const hand = new Vector3();
const way = new Vector3();
const UP = new Vector3(0, 1, 0);

/**
 * Flies a kite over the village, on a string that ends in the holder's hand. Call the returned function in each frame.
 */
export function flyKite(place: Group, holder: Group) {
  const kite = paperKite();
  const string = add(new Group(), gCyl(0.008, 0.008, 1, 4), stdMat(0xf6f0e0), 0, 0, 0, false);
  place.add(kite, string);
  return () => {
    const t = view.reduceMotion ? 0 : game.time;
    holder.getWorldPosition(hand).sub(place.position);
    const aside = Math.sin(0.6 * t) + 0.4 * Math.sin(1.7 * t);
    kite.position.set(
      hand.x + 3.1 + 0.7 * aside,
      hand.y + 5.2 + 0.35 * Math.sin(0.9 * t + 1),
      hand.z - 3.4 + 0.3 * Math.cos(0.7 * t),
    );
    kite.rotation.set(0.35, 0.25 * aside, -0.3 - 0.22 * Math.cos(0.6 * t));
    way.copy(kite.position).sub(hand);
    string.position.copy(hand).addScaledVector(way, 0.5);
    string.scale.y = way.length();
    string.quaternion.setFromUnitVectors(UP, way.normalize());
  };
}

import {
  DoubleSide,
  type Group,
  type Mesh,
  MeshBasicMaterial,
  RingGeometry,
  Shape,
  ShapeGeometry,
  Vector2,
} from 'three';
import { game } from '../../engine/core/game';
import { add, addGroup } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { camera, rayThroughPixel, scene, toScreen } from '../../engine/core/stage';
import { player } from '../../farm/player';
import type { TutMark } from './state';

const MARK_COLOUR = 0xffd84a;
const OUTLINE_COLOUR = 0x4a2a12;

/** Maximum number of marks at a time. */
const MAX_MARKS = 3;

/** Creates a flat geometry around the origin. The corners use the coordinates of the SVG arrows in `layers.ts`. */
const makeFlatGeometry = (...corners: [x: number, y: number][]) =>
  new ShapeGeometry(new Shape(corners.map(([x, y]) => new Vector2((x - 16) / 26, (16 - y) / 26))));

/** Materials and geometries that all marks share. */
const sharedMarkParts = once(() => {
  const onTopOptions = { depthTest: false, transparent: true };
  const groundOptions = { color: MARK_COLOUR, opacity: 0.9, transparent: true, side: DoubleSide };
  return {
    outlineMaterial: new MeshBasicMaterial({ color: OUTLINE_COLOUR, ...onTopOptions }),
    fillMaterial: new MeshBasicMaterial({ color: MARK_COLOUR, ...onTopOptions }),
    groundMaterial: new MeshBasicMaterial({ ...groundOptions, depthWrite: false }),
    arrowOutline: makeFlatGeometry(
      [9, 1],
      [23, 1],
      [23, 13],
      [29.6, 13],
      [30.8, 14.8],
      [17, 30.9],
      [15, 30.9],
      [1.2, 14.8],
      [2.4, 13],
      [9, 13],
    ),
    arrowFill: makeFlatGeometry([11, 3], [21, 3], [21, 15], [28, 15], [16, 29], [4, 15], [11, 15]),
    circleGeometry: new RingGeometry(0.78, 1, 40).rotateX(-Math.PI / 2),
    // turned by 45°, because its corners lie on the axes
    squareGeometry: new RingGeometry(0.84, 1, 4).rotateX(-Math.PI / 2).rotateY(Math.PI / 4),
  };
});

interface MarkModel {
  group: Group;
  arrow: Group;
  circle: Mesh;
  square: Mesh;
  /** the place that it marks now */
  mark?: TutMark | undefined;
}

/** Creates a mark's model: an arrow, a circle and a square. `tutMarksUpdate` hides the parts that it doesn't need. */
function tutMarkMesh(): MarkModel {
  const {
    outlineMaterial,
    fillMaterial,
    groundMaterial,
    arrowOutline,
    arrowFill,
    circleGeometry,
    squareGeometry,
  } = sharedMarkParts();
  const group = addGroup(scene);
  const arrow = addGroup(group);
  add(arrow, arrowOutline, outlineMaterial, 0, 0, 0, false).renderOrder = 20;
  add(arrow, arrowFill, fillMaterial, 0, 0, 0, false).renderOrder = 21;
  return {
    group,
    arrow,
    circle: add(group, circleGeometry, groundMaterial, 0, 0.12, 0, false),
    square: add(group, squareGeometry, groundMaterial, 0, 0.12, 0, false),
  };
}

const markModels: MarkModel[] = [];

/** Returns the mark whose arrow is visible at a pixel of the window. */
export const findMarkAt = (x: number, y: number): TutMark | undefined =>
  markModels.find(
    ({ group, arrow }) =>
      group.visible && arrow.visible && rayThroughPixel(x, y).intersectObject(arrow).length > 0,
  )?.mark;

/** Scale of the square mark, so that half its side is 0.76 m. */
const SQUARE_SCALE = 0.76 / Math.SQRT1_2;

/** True if an arrow at this point would cover the player on the screen. */
function isArrowOverPlayer(x: number, y: number, z: number): boolean {
  const { pos } = player;
  const headY = toScreen(pos.x, 1.8, pos.z).y;
  const { x: feetX, y: feetY } = toScreen(pos.x, 0, pos.z);
  const playerHeight = feetY - headY;
  const arrowPoint = toScreen(x, y, z);
  return (
    Math.abs(arrowPoint.x - feetX) < 0.6 * playerHeight &&
    arrowPoint.y > headY - 0.4 * playerHeight &&
    arrowPoint.y < feetY + 0.4 * playerHeight
  );
}

/**
 * Draws the marks on the farm and hides those that are no longer used. `visibleArrowHeight` returns the height of
 * a mark's arrow, or undefined to hide it.
 */
export function tutMarksUpdate(
  marks: readonly TutMark[],
  visibleArrowHeight: (mark: TutMark) => number | undefined,
): void {
  const shownCount = Math.min(MAX_MARKS, marks.length);
  while (markModels.length < shownCount) markModels.push(tutMarkMesh());
  for (const [index, markModel] of markModels.entries()) {
    const { group, arrow, circle, square } = markModel;
    const mark = index < shownCount ? marks[index] : undefined;
    markModel.mark = mark;
    group.visible = mark !== undefined;
    if (!mark) continue;
    const { x, z, radius } = mark;
    const height = visibleArrowHeight(mark);
    // at most 1: the circle must not look larger than the area in which the player has to stand
    const pulse = 0.95 + 0.05 * Math.sin(5 * game.time);
    group.position.set(x, 0, z);
    arrow.position.y = (height ?? 0) + 0.18 * Math.sin(4 * game.time + index);
    arrow.quaternion.copy(camera.quaternion);
    arrow.visible = height !== undefined && !isArrowOverPlayer(x, height, z);
    circle.visible = radius !== undefined;
    square.visible = radius === undefined;
    circle.scale.setScalar((radius ?? 1) * pulse);
    square.scale.setScalar(SQUARE_SCALE * pulse);
  }
}

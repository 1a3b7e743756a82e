import { Vector3 } from 'three';
import { afterEach, expect, test } from 'vitest';
import { HOUSE, START } from '../../engine/world/landmarks';
import { player } from '../../farm/player';
import { camGoal, viewShiftInPlay } from '../../shell/camera';
import './camera';
import { visita } from './state';

afterEach(() => {
  visita.on = false;
  HOUSE.quarterTurns = 0;
});

test("the camera shows a visited farm's house whole, and changes gradually on the way from it", () => {
  const viewAt = (distanceToHouse: number) => {
    const position = new Vector3();
    player.pos.set(START.x, 0, START.z + distanceToHouse);
    camGoal(position, new Vector3());
    return { height: position.y, up: viewShiftInPlay().up };
  };
  const usualView = viewAt(0);
  visita.on = true;
  expect(viewAt(8)).toEqual(usualView);
  const views = Array.from({ length: 17 }, (_, halfMetres) => viewAt(halfMetres / 2));
  expect(views[0]?.height).toBeLessThan(usualView.height);
  expect(views[0]?.up).toBeLessThan(-0.1);
  const heightChanges = views.slice(1).map(({ height }, i) => height - (views[i]?.height ?? 0));
  expect(Math.min(...heightChanges)).toBeGreaterThanOrEqual(0);
  expect(Math.max(...heightChanges)).toBeLessThan(0.5);
  HOUSE.quarterTurns = 2; // the door is behind the house, as seen from the camera
  expect(viewAt(0)).toEqual(usualView);
});

import { Vector3 } from 'three';
import { afterEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { view } from '../engine/core/page';
import { setFields } from '../engine/core/set';
import { controls } from '../farm/controls';
import { house } from '../farm/house';
import { furnishHouse, housePlace } from '../farm/interior/room';
import { toast } from '../farm/page';
import type { Place } from '../farm/place';
import { inside, player } from '../farm/player';
import { inputDir } from '../farm/walking';
import { camGoal, cycleZoom, updateCamera } from './camera';

afterEach(() => {
  inside.place = null;
  controls.heldKeys.clear();
  game.state = 'menu';
  setFields(view, { width: 1280, height: 720 });
});

test('the camera keeps the chosen distance, farther in an upright window, and within the limits of the house', () => {
  const messages: string[] = [];
  toast.replace((text) => void messages.push(text));
  player.pos.set(10, 0, 4);
  const cameraPosition = new Vector3();
  const cameraHeight = (place: Place | null = null) => {
    inside.place = place;
    camGoal(cameraPosition, new Vector3());
    return Number(cameraPosition.y.toFixed(2));
  };
  house.lvl = 2;
  furnishHouse();
  const placeWithoutLimits: Place = { ...housePlace, placeType: 2 };
  delete placeWithoutLimits.placeCamera;
  const heightsByZoom = ['normal', 'longe', 'perto'].map(() => {
    const heights = [cameraHeight(), cameraHeight(housePlace), cameraHeight(placeWithoutLimits)];
    cycleZoom();
    return heights;
  });
  expect(heightsByZoom).toEqual([
    [12, 9, 12],
    [18.6, 10.35, 18.6],
    [7.44, 7.2, 7.44],
  ]);
  expect(messages).toEqual(['Câmera: longe', 'Câmera: perto', 'Câmera: normal']);
  expect(JSON.parse(localStorage.getItem('trv-settings') ?? '')).toMatchObject({ zoom: 0 });

  setFields(view, { width: 390, height: 844 });
  expect(cameraHeight()).toBe(15.6);
  expect([cameraPosition.x, cameraPosition.z]).toEqual([10, 4 + 9.5 * 1.3]);
});

test('the up key moves the player away from the camera, also where the camera looks in another direction', () => {
  game.state = 'playing';
  player.pos.set(0, 0, 0);
  controls.heldKeys.add('w');
  const upDirection = () => {
    updateCamera(0.1);
    const { x, z } = inputDir(new Vector3());
    return [x, z].map((n) => Number(n.toFixed(2)) + 0);
  };
  expect(upDirection()).toEqual([0, -1]);
  const placeCameraInEast = (position: Vector3, lookTarget: Vector3) => {
    position.set(9, 12, 0);
    lookTarget.set(0, 1, 0);
  };
  inside.place = { ...housePlace, placeType: 2, placeCamera: placeCameraInEast };
  expect(upDirection()).toEqual([-1, 0]);
});

import { Vector3 } from 'three';
import { afterEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { view } from '../engine/core/page';
import { set } from '../engine/core/set';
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
  controls.keys.clear();
  game.state = 'menu';
  set(view, { W: 1280, H: 720 });
});

test('the camera stands off as chosen, farther in an upright window, and in bounds in a room', () => {
  const said: string[] = [];
  toast.replace((text) => void said.push(text));
  player.pos.set(10, 0, 4);
  const at = new Vector3();
  const height = (place: Place | null = null) => {
    inside.place = place;
    camGoal(at, new Vector3());
    return Number(at.y.toFixed(2));
  };
  house.lvl = 2;
  furnishHouse();
  const mine: Place = { ...housePlace, where: 2 };
  delete mine.camera;
  const rows = ['normal', 'longe', 'perto'].map(() => {
    const row = [height(), height(housePlace), height(mine)];
    cycleZoom();
    return row;
  });
  expect(rows).toEqual([
    [12, 9, 12],
    [18.6, 10.35, 18.6],
    [7.44, 7.2, 7.44],
  ]);
  expect(said).toEqual(['Câmera: longe', 'Câmera: perto', 'Câmera: normal']);
  expect(JSON.parse(localStorage.getItem('trv-settings') ?? '')).toMatchObject({ zoom: 0 });

  set(view, { W: 390, H: 844 });
  expect(height()).toBe(15.6);
  expect([at.x, at.z]).toEqual([10, 4 + 9.5 * 1.3]);
});

test('up leads away from who plays, also where the picture is turned', () => {
  game.state = 'playing';
  player.pos.set(0, 0, 0);
  controls.keys.add('w');
  const way = () => {
    updateCamera(0.1);
    const { x, z } = inputDir(new Vector3());
    return [x, z].map((n) => Number(n.toFixed(2)) + 0);
  };
  expect(way()).toEqual([0, -1]);
  const fromTheEast = (at: Vector3, look: Vector3) => {
    at.set(9, 12, 0);
    look.set(0, 1, 0);
  };
  inside.place = { ...housePlace, where: 2, camera: fromTheEast };
  expect(way()).toEqual([-1, 0]);
});

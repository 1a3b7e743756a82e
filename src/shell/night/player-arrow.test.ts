import { expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { camera, scene } from '../../engine/core/stage';
import { spawnSlime } from '../../farm/haunts/haunt';
import { clearHaunts } from '../../farm/night';
import { player } from '../../farm/player';
import { updatePlayerArrow } from './player-arrow';

test('the arrow over the player disappears together with the haunt that hid the player', () => {
  game.state = 'playing';
  camera.position.set(0, 12, 9.5);
  const isArrowShown = () => {
    updatePlayerArrow();
    return scene.children.some(({ visible, renderOrder }) => visible && renderOrder === 9);
  };
  const shownBefore = isArrowShown();
  const haunt = spawnSlime('comum', player.pos);
  player.pos.set(0, 0, 0);
  setFields(haunt.pos, { x: 0, z: 0.8 });
  const shownDuring = isArrowShown();
  clearHaunts();
  expect([shownBefore, shownDuring, isArrowShown()]).toEqual([false, true, false]);
});

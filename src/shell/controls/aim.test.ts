import { test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { camera } from '../../engine/core/stage';
import { banner } from '../../engine/effects/banner';
import { player } from '../../farm/player';
import { snapCamera, updateCamera } from '../camera';
import { mouse, updateTarget } from './aim';

test("the hint beside the pointer doesn't lie over a title", async () => {
  $('hud')?.removeAttribute('hidden');
  game.state = 'playing';
  player.tool = 'enxada';
  player.pos.set(0, 0, 0);
  snapCamera();
  updateCamera(0);
  camera.updateMatrixWorld();
  banner('Bom dia!', 'A cerca segurou os bichos a noite toda');
  const boxOf = (id: string) => $(id)?.getBoundingClientRect() as DOMRect;
  const apart = () => {
    updateTarget();
    const [hint, title] = [boxOf('tooltip'), boxOf('banner')];
    const over =
      hint.left < title.right &&
      hint.right > title.left &&
      hint.top < title.bottom &&
      hint.bottom > title.top;
    return hint.width > 40 && title.width > 40 && !over;
  };
  const { left, right, bottom } = boxOf('banner');
  for (const x of [left - 40, left + 80, right + 40]) {
    set(mouse, { x, y: bottom + 30, in: true });
    await vi.waitUntil(apart); // where all lies is measured now and then
  }
});

import { test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { camera } from '../../engine/core/stage';
import { banner } from '../../engine/effects/banner';
import { player } from '../../farm/player';
import { snapCamera, updateCamera } from '../camera';
import { mouse, updateTarget } from './aim';

test("the hint beside the pointer doesn't cover a banner's title", async () => {
  $('hud')?.removeAttribute('hidden');
  game.state = 'playing';
  player.tool = 'enxada';
  player.pos.set(0, 0, 0);
  snapCamera();
  updateCamera(0);
  camera.updateMatrixWorld();
  banner('Bom dia!', 'A cerca segurou os bichos a noite toda');
  const screenRectOf = (id: string) => $(id)?.getBoundingClientRect() as DOMRect;
  const isHintBesideTitle = () => {
    updateTarget();
    const [hint, title] = [screenRectOf('tooltip'), screenRectOf('banner')];
    const isOverlapping =
      hint.left < title.right &&
      hint.right > title.left &&
      hint.top < title.bottom &&
      hint.bottom > title.top;
    return hint.width > 40 && title.width > 40 && !isOverlapping;
  };
  const { left, right, bottom } = screenRectOf('banner');
  for (const x of [left - 40, left + 80, right + 40]) {
    setFields(mouse, { x, y: bottom + 30, isOverWorld: true });
    await vi.waitUntil(isHintBesideTitle); // positions on the screen are measured only four times a second
  }
});

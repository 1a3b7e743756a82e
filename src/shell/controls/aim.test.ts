import { expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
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
  const title = $('banner')?.getBoundingClientRect() as DOMRect;
  const hint = $('tooltip') as HTMLElement;
  for (const x of [title.left - 40, title.left + 80, title.right + 40]) {
    Object.assign(mouse, { x, y: title.bottom + 30, in: true });
    for (let look = 0; look < 2; look++) {
      updateTarget();
      await new Promise((done) => setTimeout(done, 120)); // where all lies is measured in between
    }
    updateTarget();
    const { left, right, top, bottom } = hint.getBoundingClientRect();
    expect(right - left).toBeGreaterThan(40);
    const over =
      left < title.right && right > title.left && top < title.bottom && bottom > title.top;
    expect(over).toBe(false);
  }
});

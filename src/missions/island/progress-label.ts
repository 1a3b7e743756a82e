import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, setHidden } from '../../engine/core/page';
import type { Point } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { floatLabel } from '../../shell/free-spot';

/**
 * Creates a progress bar that floats over a place. Call the returned function in each frame: with the position and the
 * progress from 0 to 1, or with null to hide the bar.
 */
export function progressLabel(icon: string): (at: Point | null, share?: number) => void {
  const box = document.createElement('div');
  box.className = 'build-label work';
  let shown = -1;
  return (at, share = 0) => {
    const p = at && game.state === 'playing' ? toScreen(at.x, at.y, at.z) : null;
    setHidden(box, !p?.ok);
    if (!p?.ok) return;
    if (!box.isConnected) $('floaters')?.append(box);
    floatLabel(`andamento ${icon}`, box, p);
    const percent = Math.round(100 * Math.min(1, share));
    if (percent === shown) return;
    shown = percent;
    render(
      html`${ico(icon, 's')}<span class="bar"><i style="width:${percent}%"></i></span><b>${percent}%</b>`,
      box,
    );
  };
}

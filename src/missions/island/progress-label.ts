import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, hasValueChanged, setHidden } from '../../engine/core/page';
import type { Point3D } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { placeLabelNear } from '../../shell/label-placement';

/**
 * Creates a progress bar that floats over a place. Call the returned function in each frame: with the position and the
 * progress from 0 to 1, or with null to hide the bar.
 */
export function createProgressBar(
  icon: string,
): (position: Point3D | null, progress?: number) => void {
  const box = document.createElement('div');
  box.className = 'build-label work';
  return (position, progress = 0) => {
    const screenPos =
      position && game.state === 'playing' ? toScreen(position.x, position.y, position.z) : null;
    setHidden(box, !screenPos?.isInFront);
    if (!screenPos?.isInFront) return;
    if (!box.isConnected) $('floaters')?.append(box);
    placeLabelNear(`andamento ${icon}`, box, screenPos);
    const percent = Math.round(100 * Math.min(1, progress));
    if (!hasValueChanged(box, percent)) return;
    render(
      html`${ico(icon, 's')}<span class="bar"><i style="width:${percent}%"></i></span><b>${percent}%</b>`,
      box,
    );
  };
}

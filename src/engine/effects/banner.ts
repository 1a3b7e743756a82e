import './banner.css';
import { hook } from '../core/hook';
import { $ } from '../core/page';

/** The big title in the middle; a new one replaces the one showing. */
export const banner = hook((title: string, sub = ''): void => {
  const box = $('banner');
  const [top, below] = [$('bTitle'), $('bSub')];
  if (!box || !top || !below) return;
  top.textContent = title;
  below.textContent = sub;
  box.classList.remove('show');
  void box.offsetWidth; // the animation begins anew only after a layout without it
  box.classList.add('show');
});

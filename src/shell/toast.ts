import './toast.css';
import { $ } from '../engine/core/page';
import { toast } from '../farm/page';
import { forHands } from './words';

let timer = 0;

toast.answer((text) => {
  const pill = $('toast');
  if (!pill) return;
  pill.textContent = forHands(text);
  pill.classList.add('show');
  clearTimeout(timer);
  timer = window.setTimeout(() => pill.classList.remove('show'), 2600);
});

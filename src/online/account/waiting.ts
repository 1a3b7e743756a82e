import './waiting.css';
import { waitForFarm } from '../../shell/home/begin';
import { acct, cloud } from './state';

/** ms between two looks, and until a game is tried all the same. */
const LOOK = 150;
const MOST = 10_000;

let veil: HTMLElement | null = null;

/** No game begins on a farm that is about to be replaced. */
waitForFarm.answer((again) => {
  const working = () => !!acct.user && (cloud.busy || !!cloud.pushing);
  if (!working()) return false;
  if (veil) return true;
  veil = document.createElement('div');
  veil.id = 'cloudVeil';
  const text = document.createElement('p');
  text.role = 'status';
  text.textContent = 'Baixando sua fazenda da nuvem…';
  veil.append(text);
  document.body.append(veil);
  const since = Date.now();
  const timer = setInterval(() => {
    if (working() && Date.now() - since < MOST) return;
    clearInterval(timer);
    veil?.remove();
    veil = null;
    again();
  }, LOOK);
  return true;
});

import './pull-button.css';
import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { ico } from '../../engine/icons/icons';
import { stand } from '../../engine/page/says';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { toast } from '../../farm/page';
import { inside, player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { act } from '../../shell/controls/act';
import { handsTied } from '../../shell/controls/auto-work';
import { listenKeys } from '../../shell/controls/keys';
import { touch } from '../../shell/controls/touch';
import { USES } from '../../shell/controls/use/uses';
import { fish, fishPull, fishWorld, openFishing } from './fishing';
import { updatePond } from './pond';
import { waterHere } from './water';

SPOT_KINDS.pesca = { use: openFishing, verb: 'Pescar', yields: true, visit: true };

const atWater = () => player.tool === 'vara' && waterHere() !== null;

/** The Use action while the player holds the rod. */
USES.fishing = () => {
  if (!atWater()) return null;
  const bites = fish.st === 'bite';
  // after the cast there is nothing to do until a fish bites
  const idle = !bites && fish.st !== 'idle';
  return { verb: bites ? 'Puxar' : 'Pescar', held: true, idle, use: openFishing };
};

// With the rod in hand, a click on the ground always means fishing.
act.wrap((inner) => (tg) => {
  const free = game.state === 'playing' && !player.act;
  const ground = tg.kind === 'ground' || tg.kind === 'tile';
  if (player.tool !== 'vara' || !ground || !free) inner(tg);
  else if (waterHere()) openFishing();
  else if (inside.indoors) toast('Chegue mais perto da água para pescar.');
  else toast('Chegue perto do lago (oeste do mercado) para pescar.');
});

handsTied.wrap((inner) => () => fish.st !== 'idle' || inner());

/**
 * While the player is fishing, Space and Enter only pull in the fish; but Enter still confirms the placing of a
 * building.
 */
listenKeys('fishing', (e) => {
  const places = placement.now !== null || arrange.now !== null;
  const pulls = e.key === ' ' || (e.key === 'Enter' && !places);
  if (!pulls || fish.st === 'idle' || game.state !== 'playing') return false;
  e.preventDefault();
  if (!e.repeat) fishPull();
  return true;
});

const layer = document.createElement('div');
layer.hidden = true;
stand(layer, 'saysLow', 'fishPull');
let shown = false;

/** Shows the button that appears with a bite; on touch screens the Use button does this. */
function showPull() {
  const now = fish.st === 'bite' && game.state === 'playing' && !touch.on;
  if (now === shown) return;
  shown = now;
  layer.hidden = !now;
  const pull = (e: Event) => {
    e.preventDefault();
    e.stopPropagation();
    fishPull();
  };
  render(
    now
      ? html`<button id="fishPull" @pointerdown=${pull}>${ico('vara')}<b>Puxar!</b></button>`
      : '',
    layer,
  );
}

/** Updates the pond, the fishing line and the pull button, each frame. */
export function updateFishing(dt: number): void {
  updatePond(dt);
  fishWorld(dt);
  showPull();
}

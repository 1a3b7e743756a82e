import './pull-button.css';
import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { ico } from '../../engine/icons/icons';
import { placeBox } from '../../engine/page/messages';
import { isChoosingPlace } from '../../farm/building/arrange';
import { toast } from '../../farm/page';
import { inside, player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { act } from '../../shell/controls/act';
import { isAutoWorkBlocked } from '../../shell/controls/auto-work';
import { addKeyListener } from '../../shell/controls/keys';
import { touch } from '../../shell/controls/touch';
import { USE_ACTION_FINDERS } from '../../shell/controls/use/action-finders';
import { fish, fishPull, fishWorld, openFishing } from './fishing';
import { updatePond } from './pond';
import { findWater } from './water';

SPOT_KINDS.pesca = {
  use: openFishing,
  buttonLabel: 'Pescar',
  givesWayToTool: true,
  visitorAccess: true,
};

const canFishHere = () => player.tool === 'vara' && findWater() !== null;

/** The Use action while the player holds the rod. */
USE_ACTION_FINDERS.fishing = () => {
  if (!canFishHere()) return null;
  const hasBite = fish.state === 'bite';
  // after the cast there is nothing to do until a fish bites
  const isWaitingForBite = !hasBite && fish.state !== 'idle';
  return {
    buttonLabel: hasBite ? 'Puxar' : 'Pescar',
    usesHeldItem: true,
    isDimmed: isWaitingForBite,
    use: openFishing,
  };
};

// With the rod in hand, a click on the ground always means fishing.
act.wrap((inner) => (target) => {
  const isPlayerFree = game.state === 'playing' && !player.act;
  const isGround = target.kind === 'ground' || target.kind === 'tile';
  if (player.tool !== 'vara' || !isGround || !isPlayerFree) inner(target);
  else if (findWater()) openFishing();
  else if (inside.isAwayFromFarm) toast('Chegue mais perto da água para pescar.');
  else toast('Chegue perto do lago (oeste do mercado) para pescar.');
});

isAutoWorkBlocked.wrap((inner) => () => fish.state !== 'idle' || inner());

/**
 * While the player is fishing, Space and Enter only pull in the fish; but Enter still confirms the placing of a
 * building.
 */
addKeyListener('fishing', (e) => {
  const isPullKey = e.key === ' ' || (e.key === 'Enter' && !isChoosingPlace());
  if (!isPullKey || fish.state === 'idle' || game.state !== 'playing') return false;
  e.preventDefault();
  if (!e.repeat) fishPull();
  return true;
});

const pullButtonLayer = document.createElement('div');
pullButtonLayer.hidden = true;
placeBox(pullButtonLayer, 'saysLow', 'fishPull'); // `saysLow`: the messages at the bottom of the screen
let isPullButtonShown = false;

/** Shows the button that pulls in a biting fish. On touch screens, the Use button does that instead. */
function updatePullButton() {
  const shouldShow = fish.state === 'bite' && game.state === 'playing' && !touch.on;
  if (shouldShow === isPullButtonShown) return;
  isPullButtonShown = shouldShow;
  pullButtonLayer.hidden = !shouldShow;
  const onPress = (e: Event) => {
    e.preventDefault();
    e.stopPropagation();
    fishPull();
  };
  render(
    shouldShow
      ? html`<button id="fishPull" @pointerdown=${onPress}>${ico('vara')}<b>Puxar!</b></button>`
      : '',
    pullButtonLayer,
  );
}

/** Updates the pond, the fishing line and the pull button, each frame. */
export function updateFishing(dt: number): void {
  updatePond(dt);
  fishWorld(dt);
  updatePullButton();
}

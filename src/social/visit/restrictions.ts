import { fenceOn } from '../../defence/fence/hammer';
import { runFrameStep } from '../../engine/core/steps';
import { attack } from '../../farm/actions';
import { startArrange } from '../../farm/building/arrange';
import { canDeliver } from '../../farm/building/sites';
import { dawn } from '../../farm/dawn';
import { canVisitorDo, coopSend, type GuestRequest } from '../../farm/deed';
import { movePlayerTo } from '../../farm/doors';
import { hurtPlayer } from '../../farm/haunts/hurt';
import { addXp, earn, refund, reward, spend } from '../../farm/money';
import { showNewsBanner } from '../../farm/news';
import { toast } from '../../farm/page';
import { parseSpotId } from '../../farm/use';
import { falaGuest } from '../../places/neighbours/tonico';
import { type AbsenceReport, advanceProduction } from '../../production/away';
import { pressSwordButton } from '../../shell/controls/act';
import { canOpenOnVisit, openPanel } from '../../shell/panels';
import { isRunningAsOwner, runAsOwner } from './own-farm';
import { visita } from './state';

// During a visit, this module blocks all actions, panels and steps that aren't marked as allowed for visitors.

/**
 * True if visitors may do this action. For a forbidden one, `coopSend` returns true, as if it had been sent to a host:
 * then nothing happens on this device.
 */
function isAllowed({ a: actionName, id }: GuestRequest): boolean {
  return actionName === 'spot'
    ? parseSpotId(`${id}`).kind?.visitorAccess === true
    : canVisitorDo(actionName);
}
coopSend.wrap((inner) => (action) => (visita.on && !isAllowed(action) ? true : inner(action)));

openPanel.wrap((inner) => (id) => (visita.on && !canOpenOnVisit(id) ? false : inner(id)));

// the hammer does nothing, so it doesn't show the fence's state either
fenceOn.wrap((inner) => () => !visita.on && inner());
// visitors bring no materials, so building sites don't ask for them
canDeliver.wrap((inner) => (site) => !visita.on && inner(site));

// the mine (place type 2) is the only other place that can be entered during a visit
movePlayerTo.wrap((inner) => (destination, ...args) => {
  if (!visita.on || !destination || (destination.placeType === 2 && !destination.isOutdoors))
    inner(destination, ...args);
});

// On a visit, some steps pause, and some run with the goods of the farm's owner: see `VisitMode` in `steps.ts`.
runFrameStep.wrap((inner) => (run, dt, changesFarm, step) => {
  const { visitMode } = step;
  if (!visita.on || (changesFarm ? visitMode === 'visitor' : visitMode !== 'home'))
    inner(run, dt, changesFarm, step);
  else if (changesFarm && visitMode === 'owner') runAsOwner(run, dt);
});

// Turns missions off during a visit. This hook also turns them off for a guest whose missions haven't arrived yet.
falaGuest.wrap((inner) => () => visita.on || inner());

/** Returns a wrap that makes an action do nothing while `isBlocked` returns true. */
const blockWhile =
  (isBlocked: () => boolean) =>
  <A extends unknown[]>(inner: (...args: A) => void) =>
  (...args: A) => {
    if (!isBlocked()) inner(...args);
  };
/** Blocks an action during a visit, also while the farm is simulated for its owner. */
const blockOnVisit = blockWhile(() => visita.on || isRunningAsOwner());
attack.wrap(blockOnVisit);
pressSwordButton.wrap(blockOnVisit);
startArrange.wrap(blockOnVisit);
dawn.wrap(blockOnVisit);
hurtPlayer.wrap(blockOnVisit);
// the visitor gets no experience or rewards for what happens on the farm
reward.wrap(blockOnVisit);
addXp.wrap(blockOnVisit);

const blockForOwner = blockWhile(isRunningAsOwner);
earn.wrap(blockForOwner);
spend.wrap(blockForOwner);
refund.wrap(blockForOwner);
toast.wrap(blockForOwner);
showNewsBanner.wrap(blockForOwner);

const EMPTY_REPORT: AbsenceReport = {
  ripeCropCount: 0,
  animalProductCount: 0,
  finishedJobCount: 0,
  isDishReady: false,
  madeGoods: {},
};
// When a visit begins or ends, another farm is loaded. The time since it was saved is simulated, but the player gets no
// report. During the visit, time that the page spends in the background isn't simulated.
advanceProduction.wrap((inner) => (seconds) => {
  if (!visita.on && !visita.isLoadingFarm) return inner(seconds);
  if (visita.isLoadingFarm) inner(seconds);
  return EMPTY_REPORT;
});

import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { arrange } from '../../farm/building/arrange';
import { placingMode, updatePlacing } from '../../farm/building/placing';
import { applyState } from '../../farm/saved';
import { keepOwnProfileFields } from '../../shell/profile/profile';
import { forgetHostUpdates } from '../coop/sync';
import { net, onRelay } from '../net';
import { deliverAwaitedFarm } from './entering';
import { beginGuestDay } from './presence';

/** Replaces the whole farm during play. The player keeps their belongings, and goes on with what they are doing. */
export function netReload(farm: unknown): void {
  forgetHostUpdates();
  const { day: previousDay } = game;
  keepOwnProfileFields(() => applyState(farm, true));
  if (game.day > previousDay) beginGuestDay();
  const { current: building } = placingMode;
  // the spot where the player wants to build may be occupied now
  if (building) updatePlacing(building.fixedPosition ?? building);
}

// Receives the whole farm from the host. The first one makes this device a guest, so the message can't be one that only
// guests accept.
onRelay('snap', 'peer', { s: v.record(v.string(), v.unknown()) }, ({ s: farm }, from) => {
  if (from !== net.hostId || deliverAwaitedFarm(farm) || net.role !== 'guest') return;
  // The farm isn't replaced while the player is moving a building. If it still differs from the host's afterwards, this
  // device requests it again.
  if (!arrange.current?.heldThing) netReload(farm);
});

import { buildFarmer } from '../../engine/models/farmer';
import type { Look } from '../../engine/models/look';
import { readLook } from '../../farm/looks';
import { player } from '../../farm/player';
import { applyState } from '../../farm/saved';
import { ownPortrait, updateFaces } from '../profile/avatar';
import { profile } from '../profile/profile';
import { portraitURL } from './portrait';

declare module '../profile/profile' {
  interface Profile {
    /** the look of this player's farmer; the default one if absent */
    look?: Look;
  }
}

let shownLookJson = '';

/** Replaces the player's model, in the same position, if the profile's look has changed. */
export function applyLook(): void {
  const look = readLook(profile.look);
  if (look) profile.look = look;
  const lookJson = JSON.stringify(look ?? {});
  const oldRig = player.rig;
  if (!oldRig || lookJson === shownLookJson) return;
  shownLookJson = lookJson;
  const rig = buildFarmer(look);
  rig.root.position.copy(oldRig.root.position);
  rig.root.rotation.copy(oldRig.root.rotation);
  oldRig.root.parent?.add(rig.root);
  oldRig.root.removeFromParent();
  player.rig = rig;
  updateFaces();
}

applyState.after(() => applyLook());

ownPortrait.answer(() => portraitURL(readLook(profile.look)));

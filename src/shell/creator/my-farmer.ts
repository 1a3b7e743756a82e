import { buildFarmer } from '../../engine/models/farmer';
import type { Look } from '../../engine/models/look';
import { readLook } from '../../farm/looks';
import { player } from '../../farm/player';
import { applyState } from '../../farm/saved';
import { myFace, paintFaces } from '../profile/avatar';
import { profile } from '../profile/profile';
import { portraitURL } from './portrait';

declare module '../profile/profile' {
  interface Profile {
    /** the look of this player's farmer; the default one if absent */
    look?: Look;
  }
}

let worn = '';

/** Replaces the player's model, in the same position, if the profile's look has changed. */
export function applyLook(): void {
  const look = readLook(profile.look);
  if (look) profile.look = look;
  const text = JSON.stringify(look ?? {});
  const old = player.rig;
  if (!old || text === worn) return;
  worn = text;
  const rig = buildFarmer(look);
  rig.root.position.copy(old.root.position);
  rig.root.rotation.copy(old.root.rotation);
  old.root.parent?.add(rig.root);
  old.root.removeFromParent();
  player.rig = rig;
  paintFaces();
}

applyState.after(() => applyLook());

myFace.answer(() => portraitURL(readLook(profile.look)));

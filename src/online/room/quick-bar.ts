import * as v from 'valibot';
import { optionalField } from '../../engine/core/schemas';
import { storedValue } from '../../shell/device';
import {
  buildHotbar,
  heldToolSection,
  heldToolToSave,
  hotbar,
  loadHotbar,
} from '../../shell/hotbar';
import { net } from '../net';

// The hotbar is the row of tools and items at the bottom of the screen. On shared farms, each player's hotbar is saved
// on the player's own device instead of with the farm.

/** The hotbar as stored on this device. `h`: its content; `t`: the tool in the player's hand. */
const storedHotbar = () =>
  storedValue(
    `trv-barra-${net.me?.id ?? 0}`,
    v.nullable(v.object({ h: v.array(v.unknown()), t: optionalField(v.string()) })),
    null,
  );

/** The hotbar as it was last saved, as JSON. */
let lastSavedHotbarJson = '';

/** Restores this player's hotbar and tool at the start of a multiplayer game. */
export function netBarLoad(): void {
  const savedHotbar = storedHotbar().read();
  if (!savedHotbar) return;
  loadHotbar(savedHotbar.h);
  buildHotbar();
  if (savedHotbar.t !== undefined)
    heldToolSection.load(savedHotbar.t, { isNew: false, savedData: {} });
}

/** Saves this player's hotbar and tool if they have changed. */
export function netBarSave(): void {
  const saved = { h: hotbar, t: heldToolToSave() };
  const json = JSON.stringify(saved);
  if (json !== lastSavedHotbarJson && storedHotbar().write(saved)) lastSavedHotbarJson = json;
}

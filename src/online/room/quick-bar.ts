import * as v from 'valibot';
import { storedValue } from '../../shell/device';
import { buildHotbar, hotbar, loadHotbar } from '../../shell/hotbar';
import { net } from '../net';

// The hotbar is the row of tools and items at the bottom of the screen. On shared farms, each player's hotbar is saved
// on the player's own device instead of with the farm.

/** The hotbar as stored on this device; `h` is its content. */
const storedHotbar = () =>
  storedValue(
    `trv-barra-${net.me?.id ?? 0}`,
    v.nullable(v.object({ h: v.array(v.unknown()) })),
    null,
  );

/** The hotbar as it was last saved, as JSON. */
let lastSavedHotbarJson = '';

/** Restores this player's hotbar at the start of a multiplayer game. */
export function netBarLoad(): void {
  const savedHotbar = storedHotbar().read();
  if (!savedHotbar) return;
  loadHotbar(savedHotbar.h);
  buildHotbar();
}

/** Saves this player's hotbar if it has changed. */
export function netBarSave(): void {
  const json = JSON.stringify(hotbar);
  if (json !== lastSavedHotbarJson && storedHotbar().write({ h: hotbar }))
    lastSavedHotbarJson = json;
}

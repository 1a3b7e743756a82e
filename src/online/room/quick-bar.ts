import * as v from 'valibot';
import { storedValue } from '../../shell/device';
import { buildHotbar, hotbar, loadHotbar } from '../../shell/hotbar';
import { net } from '../net';

// The quick bar is the row of tools and items at the bottom of the screen. On shared farms, each player's is saved on
// the player's own device instead of with the farm.

/** The quick bar as stored on this device; `h` is its content. */
const storedBar = () =>
  storedValue(
    `trv-barra-${net.me?.id ?? 0}`,
    v.nullable(v.object({ h: v.array(v.unknown()) })),
    null,
  );

/** The quick bar as it was last saved, as JSON. */
let lastSavedJson = '';

/** Restores this player's quick bar at the start of a multiplayer game. */
export function netBarLoad(): void {
  const savedBar = storedBar().read();
  if (!savedBar) return;
  loadHotbar(savedBar.h);
  buildHotbar();
}

/** Saves this player's quick bar if it has changed. */
export function netBarSave(): void {
  const json = JSON.stringify(hotbar);
  if (json !== lastSavedJson && storedBar().write({ h: hotbar })) lastSavedJson = json;
}

import * as v from 'valibot';
import { storedValue } from '../../shell/device';
import { buildHotbar, hotbar, loadHotbar } from '../../shell/hotbar';
import { net } from '../net';

// On shared farms, each player's quick bar is saved on the player's own device instead of with the farm.

const storedBar = () =>
  storedValue(
    `trv-barra-${net.me?.id ?? 0}`,
    v.nullable(v.object({ h: v.array(v.unknown()) })),
    null,
  );

let lastSaved = '';

/** Restores this player's quick bar at the start of a multiplayer game. */
export function netBarLoad(): void {
  const own = storedBar().read();
  if (!own) return;
  loadHotbar(own.h);
  buildHotbar();
}

/** Saves this player's quick bar if it has changed. */
export function netBarSave(): void {
  const now = JSON.stringify(hotbar);
  if (now !== lastSaved && storedBar().keep({ h: hotbar })) lastSaved = now;
}

import * as v from 'valibot';
import { buildHotbar, hotbar, loadHotbar } from '../../shell/hotbar';
import { lsGet, lsSet } from '../account/state';
import { net } from '../net';

// On shared farms each player's quick bar lies on his own device.

const netBarKey = () => `trv-barra-${net.me?.id ?? 0}`;

let kept = '';

export function netBarLoad(): void {
  const read = v.safeParse(v.object({ h: v.array(v.unknown()) }), lsGet(netBarKey()));
  if (!read.success) return;
  loadHotbar(read.output.h);
  buildHotbar();
}

export function netBarSave(): void {
  const now = JSON.stringify(hotbar);
  if (now !== kept && lsSet(netBarKey(), { h: hotbar })) kept = now;
}

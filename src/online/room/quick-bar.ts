import * as v from 'valibot';
import { remembered } from '../../shell/device';
import { buildHotbar, hotbar, loadHotbar } from '../../shell/hotbar';
import { net } from '../net';

// On shared farms each player's quick bar lies on his own device.

const bar = () =>
  remembered(
    `trv-barra-${net.me?.id ?? 0}`,
    v.nullable(v.object({ h: v.array(v.unknown()) })),
    null,
  );

let kept = '';

export function netBarLoad(): void {
  const own = bar().read();
  if (!own) return;
  loadHotbar(own.h);
  buildHotbar();
}

export function netBarSave(): void {
  const now = JSON.stringify(hotbar);
  if (now !== kept && bar().keep({ h: hotbar })) kept = now;
}

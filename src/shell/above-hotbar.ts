import { $ } from '../engine/core/page';

/** Puts a card right above the hotbar and the tool's name, wherever the layout has them; `gap` in pixels. */
export function aboveHotbar(card: HTMLElement, gap: number): void {
  const tops = ['toolName', 'hotbar'].map((id) => $(id)?.getBoundingClientRect());
  const top = Math.min(
    innerHeight - 90,
    ...tops.flatMap((r) => (r?.height && r.top > 0.45 * innerHeight ? [r.top] : [])),
  );
  card.style.bottom = `${Math.round(innerHeight - top + gap)}px`;
}

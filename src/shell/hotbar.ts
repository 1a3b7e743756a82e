import './hotbar.css';
import { html, render } from 'lit-html';
import * as v from 'valibot';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { $ } from '../engine/core/page';
import { section } from '../engine/core/section';
import { fmtN } from '../engine/core/texts';
import { ico } from '../engine/icons/icons';
import { placeBox } from '../engine/page/says';
import { CROPS, isCrop, seedOf } from '../engine/world/crop-kinds';
import { bag, have } from '../farm/bag';
import { soilCount } from '../farm/beds';
import { eatFood } from '../farm/eating';
import { healOf, itemName, itemOf, toolOf } from '../farm/items';
import { keyOf, toast, tutorialOn } from '../farm/page';
import { player } from '../farm/player';
import { touch } from './controls/touch';

/** The hotbar of a new game. */
export const HOTBAR0 = [
  'enxada',
  'regador',
  'machado',
  'picareta',
  'sem_cenoura',
  'sem_milho',
  'espada',
];

/** The item's key in each slot, or null. No item is in two slots. */
export const hotbar: (string | null)[] = [...HOTBAR0];

// --- which items a slot takes ---

export const isSeedKey = (k: string | null) => !!seedOf(k);
export const isBarTool = (k: string | null) => !!k && (!!toolOf(k) || isSeedKey(k));
export const isBarFood = (k: string | null) => !!k && !isBarTool(k) && healOf(k) > 0;
export const canBar = (k: string | null) => isBarTool(k) || isBarFood(k);

/** True if the item is used on squares of the crop grid. */
export const isTileTool = (k: string) => k.startsWith('sem_') || !!itemOf(k)?.bed;

export function slotName(k: string | null): string {
  if (!k) return 'Espaço vazio';
  const crop = seedOf(k);
  return crop ? `Sementes de ${CROPS[crop].name.toLowerCase()}` : itemName(k);
}

/** Returns the slot of an item, or -1. */
export const slotOf = (k: string) => hotbar.indexOf(k);

export interface Slot {
  /** the item's key */
  readonly key: string | null;
  /** what the player holds after selecting the slot; empty for an empty slot */
  readonly tool: string;
  readonly name: string;
}

/** The slots. Reading a field returns the current state. */
export const SLOTS: readonly Slot[] = HOTBAR0.map((_, i) => ({
  get key() {
    return hotbar[i] ?? null;
  },
  get tool() {
    return hotbar[i] ?? '';
  },
  get name() {
    return slotName(hotbar[i] ?? null);
  },
}));

/** Returns the first slot with seeds left, else the first slot for seeds, else -1. */
export function firstSeedSlot(): number {
  const left = hotbar.findIndex((k) => k && isSeedKey(k) && have(k) > 0);
  return left < 0 ? hotbar.findIndex(isSeedKey) : left;
}

keyOf.answer((k) => {
  const i = touch.on ? -1 : slotOf(k);
  return i < 0 ? '' : ` (${i + 1})`;
});

/** Loads a saved hotbar. An item that isn't allowed there, or appears twice, leaves its slot empty. */
export function loadHotbar(saved?: readonly unknown[], oldSeed?: unknown): void {
  hotbar.splice(0, hotbar.length, ...HOTBAR0);
  if (!Array.isArray(saved)) return;
  hotbar.fill(null);
  for (let i = 0; i < hotbar.length; i++) {
    let k: unknown = saved[i];
    // hotbars saved before each kind of seed had its own slot
    if (k === 'sementes') k = `sem_${isCrop(oldSeed) ? oldSeed : 'cenoura'}`;
    if (typeof k === 'string' && canBar(k) && slotOf(k) < 0) hotbar[i] = k;
  }
}

// --- selecting ---

/**
 * Takes the item of a slot in hand, or eats it. With `toggle`, the held tool is put away instead, except during the
 * tutorial.
 */
export const selectTool = hook((i: number, toggle = false): void => {
  const slot = SLOTS[i];
  if (!slot) return;
  const { key, tool, name } = slot;
  if (!key) {
    toast('Espaço vazio: abra a mochila e arraste um item para cá.');
    return;
  }
  if (isBarFood(key)) {
    if (have(key) < 1) toast(`Acabou: ${name.toLowerCase()}.`);
    else eatFood(key);
    return;
  }
  player.tool = toggle && !tutorialOn() && player.tool === tool ? '' : tool;
  if (touch.on) $(`slot${i}`)?.scrollIntoView({ block: 'nearest', inline: 'center' });
});

// --- on the screen ---

/** Returns how much of a tool's durability is left, from 0 to 1; null for a tool that doesn't wear out. */
export const toolLeft = hook((_tool: string): number | null => null);
/** True if the tool is away for repair. */
export const toolAway = hook((_tool: string): boolean => false);

/** True if the slot shows how many of the item there are. */
export const isCounted = (k: string) => k === 'adubo' || isSeedKey(k) || isBarFood(k);

/** Returns the number that an item shows in its slot, or -1. */
function shownNumber(k: string | null): number {
  if (!k) return -1;
  if (k === 'regador') return bag.water;
  if (k === 'enxada') return soilCount();
  if (k === 'espada') return bag.swordLvl;
  return isCounted(k) ? have(k) : -1;
}

/** Returns the maximum of that number, or 0 if there is none. */
const maxNumber = (k: string | null) =>
  k === 'regador' ? game.waterMax : k === 'enxada' ? game.plotsMax : 0;

/** Returns the text of a slot's badge. */
export function slotCount({ key }: Slot): string {
  const n = shownNumber(key);
  if (n < 0) return '';
  if (key === 'espada') return `Nv ${n}`;
  return maxNumber(key) ? `${n}/${maxNumber(key)}` : fmtN(n);
}

const bar = document.createElement('div');
bar.id = 'hotbar';
placeBox(bar, 'saysLow', 'hotbar');

const pressHandler = (i: number) => (e: Event) => {
  selectTool(i, true);
  if (e.currentTarget instanceof HTMLElement) e.currentTarget.blur(); // key presses must reach the game again
};

/** Redraws the slots, after their items have changed. */
export function buildHotbar(): void {
  render(
    SLOTS.map(
      ({ key, name }, i) => html`
        <button
          id=${`slot${i}`}
          class="slot ${key ? '' : 'none'} ${isBarFood(key) ? 'food' : ''}"
          aria-label=${name}
          title=${name + (isBarFood(key) ? ' (clique para comer)' : '')}
          @click=${pressHandler(i)}
        >
          <kbd>${i + 1}</kbd>
          ${key ? ico(key) : ''}
          <span class="count"></span>
          <span class="wear" hidden><i></i></span>
        </button>
      `,
    ),
    bar,
  );
  cells = [...bar.querySelectorAll<HTMLElement>('.slot')].map((button) => ({
    button,
    count: button.querySelector('.count'),
    wear: button.querySelector<HTMLElement>('.wear'),
    amount: Number.NaN,
    limit: 0,
    left: Number.NaN,
  }));
  updateSlots();
}

/** The elements of a slot, and the values last written there; NaN before the first time. */
interface Cell {
  button: HTMLElement;
  count: Element | null;
  wear: HTMLElement | null;
  amount: number;
  limit: number;
  left: number | null;
}
let cells: Cell[] = [];

/** Updates the numbers and states shown in the slots. */
export function updateSlots(): void {
  for (let i = 0; i < cells.length; i++) {
    const cell = cells[i] as Cell;
    const slot = SLOTS[i] as Slot;
    const { key, tool } = slot;
    const n = shownNumber(key);
    const most = maxNumber(key);
    if (n !== cell.amount || most !== cell.limit) {
      cell.amount = n;
      cell.limit = most;
      if (cell.count) cell.count.textContent = slotCount(slot);
    }

    const left = key ? toolLeft(key) : null;
    if (left !== cell.left && cell.wear) {
      cell.left = left;
      cell.wear.hidden = left === null;
      cell.wear.style.setProperty('--left', (left ?? 0).toFixed(3));
    }
    const { classList } = cell.button;
    classList.toggle('on', player.tool === tool);
    classList.toggle('empty', n === 0 && key !== 'enxada');
    classList.toggle('away', key !== null && toolAway(key));
    classList.toggle('worn', left !== null && left > 0 && left <= 0.25);
    classList.toggle('broken', left !== null && left <= 0);
  }
}

/** The held item, if it is in the hotbar; otherwise the axe, if that is there. */
export const heldSection = section({
  read: v.string(),
  write: () => player.tool,
  load: (saved = '') => {
    player.tool = [saved, 'machado'].find((k) => hotbar.includes(k)) ?? '';
  },
  own: true,
});

export const hotbarSection = section({
  read: v.pipe(v.array(v.unknown()), v.maxLength(20)),
  write: () => [...hotbar],
  load: (saved, { raw }) => {
    loadHotbar(saved, raw.seedSel);
    buildHotbar();
  },
  own: true,
});

import type { Object3D } from 'three';
import { hook } from '../core/hook';
import type { Trio } from '../core/meshes';
import { set } from '../core/set';
import { stage } from '../core/stage';
import { cropIcons } from './crops';
import { DRAWINGS } from './drawings';
import { FARM_ICONS } from './farm';
import { FOOD_ICONS } from './food';
import { GOODS_ICONS } from './goods';
import { askIcon, ICONS } from './icons';
import type { IconRecipe } from './recipe';
import { openStudio, type Studio } from './studio';
import { STYLE_ICONS } from './styles';
import { SYMBOL_ICONS } from './symbols';

const providers: (() => readonly IconRecipe[])[] = [];

/** Adds the pictures of a room upstairs; call it while loading. */
export function addIcons(rows: () => readonly IconRecipe[]): void {
  providers.push(rows);
}

/** Every recipe. Of a key's rows the last that works gives the picture: the engine's, where it has one. */
const recipes = () => [
  ...providers.flatMap(rowsOf),
  ...[cropIcons(), FOOD_ICONS, GOODS_ICONS, SYMBOL_ICONS, FARM_ICONS, STYLE_ICONS].flat(),
];

function rowsOf(provider: () => readonly IconRecipe[]): readonly IconRecipe[] {
  try {
    return provider();
  } catch (error) {
    console.error('icons: a list of recipes failed', error);
    return [];
  }
}

/** Buildings, people, styles and places are shown as they are; everything else is an item with an outline. */
const AS_IT_STANDS =
  /^(?:(?:b_|hair_|hat_|beard_|bottom_|cerca|portao|lj_).*|w\d+|terreno|mina|poco|barraca|mural|fogao|mapa)$/;

const VIEW: Trio = [1, 0.85, 1.3];

/** What has not been photographed yet, with its recipes. */
const waiting = new Map<string, IconRecipe[]>();
/** The keys among it that the page wants to show. */
const asked = new Set<string>();
/** Those that the device draws now, and how many it may have at once. */
const drawing = new Set<string>();
const AT_ONCE = 4;
/** open while there is something to photograph; null when none could be opened */
let studio: Studio | null | undefined;

/** Whether a short halt would go unnoticed now. */
export const quietMoment = hook(() => true);

/**
 * Makes every picture available. The drawings are there at once; a photograph is taken soon after the
 * page has asked for it, or else in a quiet moment.
 */
export function renderIcons(): void {
  set(ICONS, DRAWINGS);
  order(recipes().filter(([key]) => !Object.hasOwn(DRAWINGS, key)));
}

/** Has a picture taken anew, soon: what it shows has changed. */
export const renewIcon = (key: string) => order(recipes().filter((recipe) => recipe[0] === key));

function order(wanted: IconRecipe[]) {
  const rows = new Map<string, IconRecipe[]>();
  for (const recipe of wanted) rows.set(recipe[0], [recipe, ...(rows.get(recipe[0]) ?? [])]);
  for (const [key, list] of rows) waiting.set(key, list);
  if (!busy) photographAll();
}

/** The photographs are being taken. */
let busy = false;

interface Sitting {
  model: Object3D;
  view: Trio;
  zoom: number;
  /** gets an outline */
  item: boolean;
}

/** The newest recipe that works gives the model. */
function prepare(key: string): Sitting | undefined {
  if (studio?.lost()) {
    studio.close();
    studio = undefined;
  }
  if (studio === undefined) studio = openStudio();
  if (!studio) return undefined;
  for (const [, build, view = VIEW, zoom = 1] of waiting.get(key) ?? []) {
    try {
      return { model: build(), view, zoom, item: zoom >= 1 && !AS_IT_STANDS.test(key) };
    } catch (error) {
      console.error(`icons: a recipe of ${key} failed`, error); // the row before it may still do
    }
  }
  return undefined;
}

/** Takes one picture; without a new one the key keeps what it had. */
async function photograph(key: string) {
  drawing.add(key);
  const rows = waiting.get(key);
  const sitting = prepare(key);
  const room = studio;
  try {
    if (sitting && room) {
      const { model, view, zoom, item } = sitting;
      // the device readies its shaders meanwhile, which would halt the game
      await room.ready(model);
      const image = await room.shoot(model, view, zoom, item);
      if (!room.lost()) ICONS[key] = image;
    }
  } catch (error) {
    if (!room?.lost()) console.error(`icons: no picture of ${key}`, error);
  }
  drawing.delete(key);
  // ordered anew meanwhile, or the device has taken the renderer away: once more
  if (waiting.get(key) !== rows || room?.lost()) return;
  waiting.delete(key);
  if (asked.delete(key)) applyIcons(document, key);
}

/** The next one to take: as long as the page shows any that is missing, only of those. */
function next(): string | undefined {
  for (const key of asked.size ? asked : waiting.keys()) if (!drawing.has(key)) return key;
  return undefined;
}

/** Takes all photographs one by one, what the page shows without waiting until the device has drawn it. */
async function photographAll() {
  busy = true;
  do await new Promise(requestAnimationFrame);
  while (stage.renderer?.info.render.frame === 0); // the farm is seen first
  let last: Promise<void> | undefined;
  while (waiting.size) {
    await pause();
    if (!asked.size && !quietMoment()) continue;
    const key = next();
    if (key) last = photograph(key);
    if (!key || !asked.has(key) || drawing.size >= AT_ONCE) await last;
  }
  studio?.close();
  studio = undefined;
  busy = false;
}

let hurry = () => {};

/** Waits until there is nothing else to do, or only until the page needs a picture. */
const pause = () =>
  new Promise<void>((go) => {
    hurry = () => setTimeout(go);
    if (asked.size) hurry();
    else if ('requestIdleCallback' in window) setTimeout(() => requestIdleCallback(() => go()), 40);
    else setTimeout(go, 100);
  });

askIcon.answer((key) => {
  if (!waiting.has(key)) return false;
  asked.add(key);
  hurry();
  return true;
});

/**
 * Fills the images inside `root` that name a picture in `data-icon`, now or as soon as it is
 * made; only those of one key if that is given.
 */
export function applyIcons(root: ParentNode = document, only?: string): void {
  for (const img of root.querySelectorAll<HTMLImageElement>('img[data-icon]')) {
    const key = img.dataset.icon ?? '';
    if (only && key !== only) continue;
    askIcon(key);
    const image = ICONS[key];
    if (image) img.src = image;
  }
}

// An image that cannot be loaded is hidden, not shown broken.
for (const [event, visibility] of [
  ['error', 'hidden'],
  ['load', ''],
] as const) {
  document.addEventListener(
    event,
    ({ target }) => {
      if (target instanceof HTMLImageElement) target.style.visibility = visibility;
    },
    true,
  );
}

import type { Object3D } from 'three';
import { isDrawn, toolSvgIcons } from './drawings';
import { FARM_ICONS, STYLE_ICONS } from './farm';
import { ICONS } from './icons';
import { FIRST_CROPS, INTERFACE_ICONS, ITENS_ICONS, NEW_ICONS } from './recipes';
import type { Trio } from './shaping';
import { openStudio, type Studio } from './studio';

/** How a picture is made: its key, its model, from where it is seen, and how close (1 if absent). */
export type IconRecipe = readonly [key: string, build: () => Object3D, view?: Trio, zoom?: number];

const providers: (() => readonly IconRecipe[])[] = [];

/** Adds the pictures of a room upstairs; call it while loading. A later row of a key wins. */
export function addIcons(rows: () => readonly IconRecipe[]): void {
  providers.push(rows);
}

/** Every recipe; of those with the same key the last that works gives the picture. */
export const ICON_LIST = (): IconRecipe[] =>
  [
    FIRST_CROPS,
    INTERFACE_ICONS,
    NEW_ICONS,
    ...providers,
    FARM_ICONS,
    STYLE_ICONS,
    ITENS_ICONS,
  ].flatMap(rowsOf);

function rowsOf(provider: () => readonly IconRecipe[]): readonly IconRecipe[] {
  try {
    return provider();
  } catch (error) {
    console.error('icons: a list of recipes failed', error);
    return [];
  }
}

/** Buildings, people, styles and places are shown as they are; everything else is an item with an outline. */
export const ICON_SEM_ACABAMENTO =
  /^(?:(?:b_|hair_|hat_|beard_|bottom_|cerca|portao|lj_).*|w\d+|terreno|mina|poco|barraca|mural|fogao|mapa)$/;

const VIEW: Trio = [1, 0.85, 1.3];

/** Recipes by key that have not been photographed yet. */
const waiting = new Map<string, IconRecipe[]>();
/** open while there is something to photograph; null when none could be opened */
let studio: Studio | null | undefined;

/**
 * Makes every picture available. The drawings are there at once; a photograph is taken when its
 * key is first read, and the rest in the quiet moments after the start, so that the first frame
 * waits only for the pictures that it shows.
 */
export function renderIcons(): void {
  toolSvgIcons();
  for (const recipe of ICON_LIST()) {
    const [key] = recipe;
    if (isDrawn(key)) continue;
    const rows = waiting.get(key);
    if (rows) rows.push(recipe);
    else waiting.set(key, [recipe]);
  }
  for (const key of waiting.keys()) {
    const before = ICONS[key];
    Object.defineProperty(ICONS, key, {
      configurable: true,
      enumerable: true,
      get: () => keep(key, photograph(key) ?? before),
      set: (image: string) => keep(key, image),
    });
  }
  quietly(photographNext);
}

/** Ends the waiting for a picture: the key holds a plain image address, or nothing. */
function keep(key: string, image: string | undefined) {
  waiting.delete(key);
  delete ICONS[key];
  if (image) ICONS[key] = image;
  return image;
}

/** The newest recipe that works gives the picture. */
function photograph(key: string): string | undefined {
  if (studio === undefined || studio?.lost()) studio = openStudio();
  if (!studio) return undefined;
  for (const [, build, view = VIEW, zoom = 1] of waiting.get(key)?.toReversed() ?? []) {
    try {
      return studio.shoot(build(), view, zoom, zoom >= 1 && !ICON_SEM_ACABAMENTO.test(key));
    } catch {
      // the row before it may still do
    }
  }
  return undefined;
}

const quietly = (work: () => void) =>
  'requestIdleCallback' in window
    ? requestIdleCallback(work, { timeout: 1000 })
    : setTimeout(work, 30);

function photographNext(): void {
  const [key] = waiting.keys();
  if (key === undefined) {
    studio?.close();
    studio = undefined;
    return;
  }
  void ICONS[key];
  quietly(photographNext);
}

/** Fills the images inside `root` that name a picture in `data-icon`. */
export function applyIcons(root: ParentNode = document): void {
  for (const img of root.querySelectorAll<HTMLImageElement>('img[data-icon]')) {
    const image = ICONS[img.dataset.icon ?? ''];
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

import { game } from '../core/game';
import { hook } from '../core/hook';
import type { Vec3 } from '../core/meshes';
import { setFields } from '../core/set';
import { stage } from '../core/stage';
import { cropIcons } from './crops';
import { DRAWING_URLS } from './drawings';
import { FARM_ICONS } from './farm';
import { FOOD_ICONS } from './food';
import { GOODS_ICONS } from './goods';
import { ICONS, requestIcon } from './icons';
import type { IconRecipe } from './recipe';
import { openStudio, type Studio } from './studio';
import { STYLE_ICONS } from './styles';
import { INTERFACE_ICONS } from './symbols';

const iconRecipeProviders: (() => readonly IconRecipe[])[] = [];

/**
 * Adds icons that a module outside the engine defines; `provider` returns their recipes. Modules call this function
 * while they load, before the first icons are rendered.
 */
export function addIcons(provider: () => readonly IconRecipe[]): void {
  iconRecipeProviders.push(provider);
}

/**
 * Returns the recipes of all icons. If several have the same key, the last one that works is used. The engine's own
 * recipes come last, so they replace those of other modules.
 */
const getIconRecipes = () => [
  ...iconRecipeProviders.flatMap(recipesOf),
  ...[cropIcons(), FOOD_ICONS, GOODS_ICONS, INTERFACE_ICONS, FARM_ICONS, STYLE_ICONS].flat(),
];

function recipesOf(provider: () => readonly IconRecipe[]): readonly IconRecipe[] {
  try {
    return provider();
  } catch (error) {
    console.error('icons: a list of recipes failed', error);
    return [];
  }
}

/**
 * Keys of icons without an outline: buildings (`b_`), the shop (`lj_`), hair and clothes, workers (`w0`, `w1` and so
 * on) and places. All other icons are items and get one.
 */
const KEYS_WITHOUT_OUTLINE =
  /^(?:(?:b_|hair_|hat_|beard_|bottom_|cerca|portao|lj_).*|w\d+|terreno|mina|poco|barraca|mural|fogao|mapa)$/;

/** Direction from which a model is seen, if its recipe doesn't say. */
const DEFAULT_VIEW_DIRECTION: Vec3 = [1, 0.85, 1.3];

/** Icons that aren't rendered yet: their recipes by key, the newest first. */
const queuedIcons = new Map<string, IconRecipe[]>();
/** Keys of the queued icons that the page wants to show now, so they are rendered first. */
const requestedIconKeys = new Set<string>();

/**
 * Icons that are rendered, but whose pixels are still on the graphics card. Maps each key to the function that shows
 * the icon on the page once the pixels are read back.
 */
type RenderedIcons = Map<string, () => void>;

/** True when nobody would notice that the page stops for a moment. */
export const isQuietMoment = hook(() => true);

/**
 * Makes all icons available. The drawn ones are ready at once. The others are rendered from 3D models: first those that
 * the page asks for, the rest at quiet moments.
 */
export function renderIcons(): void {
  setFields(ICONS, DRAWING_URLS);
  for (const recipe of getIconRecipes()) {
    const [key] = recipe;
    if (!Object.hasOwn(DRAWING_URLS, key))
      queuedIcons.set(key, [recipe, ...(queuedIcons.get(key) ?? [])]);
  }
  renderQueuedIcons(openStudio()); // this blocks the page longest, so it happens now, before anybody plays
}

/** Builds the model of an icon, from its newest recipe that works. */
function buildIconModel(key: string) {
  for (const [, build, view = DEFAULT_VIEW_DIRECTION, distanceFactor = 1] of queuedIcons.get(key) ??
    []) {
    try {
      return { model: build(), view, distanceFactor };
    } catch (error) {
      console.error(`icons: a recipe of ${key} failed`, error); // an older recipe may still work
    }
  }
  return undefined;
}

/** Renders an icon. If that fails, the key has none. */
async function renderIcon(key: string, studio: Studio, renderedIcons: RenderedIcons) {
  const iconModel = buildIconModel(key);
  try {
    if (iconModel) {
      const { model, view, distanceFactor } = iconModel;
      // compiles the shaders in the background, which would otherwise freeze the game
      await studio.compileShaders(model);
      const shouldOutline = distanceFactor >= 1 && !KEYS_WITHOUT_OUTLINE.test(key);
      const getImageUrl = studio.renderModel(model, view, distanceFactor, shouldOutline);
      renderedIcons.set(key, () => showIcon(key, getImageUrl));
      return;
    }
  } catch (error) {
    if (studio.isContextLost()) return;
    console.error(`icons: no picture of ${key}`, error);
  }
  unqueueIcon(key);
}

/** Shows a rendered icon on the page, after its pixels were read back from the graphics card. */
function showIcon(key: string, getImageUrl: () => string) {
  try {
    ICONS[key] = getImageUrl();
  } catch (error) {
    console.error(`icons: no picture of ${key}`, error);
  }
  unqueueIcon(key);
}

/** Takes an icon off the queue, and updates the images on the page that wait for it. */
function unqueueIcon(key: string) {
  queuedIcons.delete(key);
  if (requestedIconKeys.delete(key)) applyIcons(document, key);
}

/** Returns the key of the icon to render next. As long as the page waits for any, only those are rendered. */
function nextIconKey(renderedIcons: RenderedIcons): string | undefined {
  for (const key of requestedIconKeys.size ? requestedIconKeys : queuedIcons.keys())
    if (!renderedIcons.has(key)) return key;
  return undefined;
}

/**
 * Renders icons until the studio's buffer is full or none is left, then reads them back. Returns false if the WebGL
 * context was lost.
 */
async function renderBatch(studio: Studio): Promise<boolean> {
  const renderedIcons: RenderedIcons = new Map();
  for (
    let key = nextIconKey(renderedIcons);
    key && !studio.isBufferFull();
    key = nextIconKey(renderedIcons)
  ) {
    if (studio.isContextLost()) return false;
    await renderIcon(key, studio, renderedIcons);
    await waitForQuietMoment();
  }
  await studio.readIcons();
  if (studio.isContextLost()) return false;
  for (const showRendered of renderedIcons.values()) {
    await waitForQuietMoment();
    showRendered();
  }
  return true;
}

/** Number of times in a row that the WebGL context may be lost before the remaining icons are given up. */
const MAX_CONTEXT_LOSSES = 5;

/** Renders all waiting icons, in steps so small that no frame of the game is delayed. */
async function renderQueuedIcons(studio?: Studio | null) {
  do await new Promise(requestAnimationFrame);
  while (stage.renderer?.info.render.frame === 0); // lets the farm's first frame come first
  let contextLossCount = 0;
  while (queuedIcons.size) {
    await waitForQuietMoment();
    studio ??= contextLossCount < MAX_CONTEXT_LOSSES ? openStudio() : null;
    if (!studio) for (const key of queuedIcons.keys()) unqueueIcon(key);
    else if (await renderBatch(studio)) contextLossCount = 0;
    else {
      contextLossCount++;
      studio.close();
      studio = null;
    }
  }
  studio?.close();
}

/** Waits until nobody would notice that the page stops for a moment, or until the page asks for an icon. */
async function waitForQuietMoment() {
  do await letGameRun();
  while (!requestedIconKeys.size && !isQuietMoment());
}

/** Ends the wait of `waitUntilIdle` early. Called when the page asks for an icon. */
let stopWaiting = () => {};
const waitUntilIdle = () =>
  new Promise<void>((resolve) => {
    stopWaiting = () => setTimeout(resolve);
    if ('requestIdleCallback' in window) setTimeout(() => requestIdleCallback(() => resolve()), 40);
    else setTimeout(resolve, 100);
  });

/** Milliseconds that rendering icons may take in each frame: during play, and at all other times. */
const MAX_RENDER_TIME = { play: 4, menu: 50 };
/** Time at which rendering last resumed after a pause, from `performance.now()`. */
let renderingResumedAt = 0;

/** Waits until the browser is idle. If the page has asked for an icon, it waits at most for the next frame. */
async function letGameRun() {
  if (!requestedIconKeys.size) await waitUntilIdle();
  if (requestedIconKeys.size) {
    const maxRenderTime = game.state === 'playing' ? MAX_RENDER_TIME.play : MAX_RENDER_TIME.menu;
    if (performance.now() - renderingResumedAt < maxRenderTime) return;
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  }
  renderingResumedAt = performance.now();
}

requestIcon.answer((key) => {
  if (!queuedIcons.has(key)) return false;
  requestedIconKeys.add(key);
  stopWaiting();
  return true;
});

/**
 * Shows the icons in all images inside `root` that name one in `data-icon`. Icons that aren't rendered yet appear as
 * soon as they are. With `onlyKey`, updates only the images of that icon.
 */
export function applyIcons(root: ParentNode = document, onlyKey?: string): void {
  for (const img of root.querySelectorAll<HTMLImageElement>('img[data-icon]')) {
    const key = img.dataset.icon ?? '';
    if (onlyKey && key !== onlyKey) continue;
    requestIcon(key);
    const imageUrl = ICONS[key];
    if (imageUrl) img.src = imageUrl;
  }
}

// Hides images that can't be loaded, so that the browser's symbol for broken images isn't shown.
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

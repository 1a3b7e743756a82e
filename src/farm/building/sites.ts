import * as v from 'valibot';
import { counts, finiteNumber, integer, lenientList, orDefault } from '../../engine/core/outside';
import { pointAbove } from '../../engine/core/points';
import { section } from '../../engine/core/section';
import { scene } from '../../engine/core/stage';
import { articleOf, capitalize, falta, withArticle } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { shake } from '../../engine/effects/shake';
import { buildSite } from '../../engine/models/site';
import { sfx } from '../../engine/sound/sfx';
import { spotOf, spots } from '../../engine/world/spots';
import { countAnimalsIn } from '../animals/animals';
import { give, have, missingText, take } from '../bag';
import { reserveId, type Site, sites } from '../buildings';
import {
  BUILDS,
  costText,
  dims,
  footprint,
  isSmall,
  limitToLand,
  PLACEMENT_SCHEMAS,
} from '../catalogue';
import { deed, listIndex } from '../deed';
import { XP } from '../experience';
import { itemCountText } from '../items';
import { refund, reward } from '../money';
import { newsTitle } from '../news';
import { toast } from '../page';
import { SHARED, STRUCTURE, shared } from '../shared';
import { SPOT_KINDS } from '../use';
import { addBuilding } from './building';
import { startWork, stopWork, WORK_KINDS, workPct, workTime } from './works';

declare module '../buildings' {
  interface Site {
    /** model: stakes, rope and the pile of planks */
    v?: ReturnType<typeof buildSite>;
  }
}

/** How a special type of site behaves, e.g. the renovation of the house. */
export interface SiteKind {
  /** called when all materials have been delivered */
  ready(site: Site): void;
  /** returns the message why it takes no materials now, or null */
  busy?(site: Site): string | null;
  /** returns the site's own timer in seconds, for the saved game */
  save?(site: Site): number | null;
  /** restores its timer from the saved game */
  load?(site: Site, progress: number): void;
  added?(site: Site): void;
  removed?(site: Site): void;
}
export const SITE_KINDS: Record<string, SiteKind> = {};

const costOf = ({ type }: Site) => BUILDS[type]?.cost ?? {};

/** Returns the materials that a site still needs. */
export const siteMissing = (site: Site) =>
  Object.entries(costOf(site))
    .filter(([item, n]) => (site.got[item] ?? 0) < n)
    .map(([item]) => item);

/** True if the player carries something that a site still needs. */
export const canDeliver = (site: Site) => siteMissing(site).some((item) => have(item) > 0);

/** Returns what a site still needs: "3 madeiras e 2 pedras", or '' if nothing. */
export const missingMaterialsText = (site: Site) =>
  missingText(costOf(site), 0, (item) => site.got[item] ?? 0);

/** Adds a construction site. */
export function addSite(
  type: string,
  x: number,
  z: number,
  rot = 0,
  delivered: Record<string, number> = {},
  id?: number,
): Site {
  const row = BUILDS[type];
  if (!row) throw new Error(`Não há no catálogo: ${type}`);
  const got: Record<string, number> = {};
  for (const item in row.cost) {
    got[item] = Object.hasOwn(delivered, item)
      ? Math.min(delivered[item] ?? 0, row.cost[item] ?? 0)
      : 0;
  }
  const site: Site = { id: reserveId(id), type, x, z, rot, got };
  const { w, d } = row;
  site.v = buildSite(Math.max(w, 1.2), Math.max(d, 1.2));
  site.v.group.position.set(x, 0, z);
  site.v.group.rotation.y = (rot * Math.PI) / 2;
  scene.add(site.v.group);
  sites.push(site);
  const more = isSmall(type) ? 0.6 : 0;
  const ground = footprint(type, x, z, rot);
  spots.push({
    id: `obra:${site.id}`,
    x,
    z,
    r: Math.max(w, d) / 2,
    rect: {
      x0: ground.x0 - more,
      x1: ground.x1 + more,
      z0: ground.z0 - more,
      z1: ground.z1 + more,
    },
    label: `Obra: ${row.name}`,
    sub: '',
    // the Use action ignores the site unless the player can bring something
    get semPerto() {
      return !!site.work || !canDeliver(site);
    },
  });
  SITE_KINDS[type]?.added?.(site);
  refreshSite(site);
  return site;
}

/** Updates the model and the hint after a delivery. */
export function refreshSite(site: Site): void {
  const cost = costOf(site);
  const sum = (of: Record<string, number>) => Object.values(of).reduce((a, b) => a + b, 0);
  const share = sum(cost) ? sum(site.got) / sum(cost) : 1;
  if (site.v) site.v.pile.scale.y = 0.2 + 2.2 * share;
  const spot = spotOf(`obra:${site.id}`);
  const deliveryHint = `${costText(cost, site.got)} · clique para entregar`;
  if (spot) spot.sub = () => (site.work ? `Em obra: ${workPct(site.work)}%` : deliveryHint);
}

/** Removes a construction site. */
export function removeSiteVisual(site: Site): void {
  if (site.v) {
    site.v.group.removeFromParent();
    site.v.fill.geometry.dispose();
    site.v.fill.material.dispose();
  }
  SITE_KINDS[site.type]?.removed?.(site);
  const spot = spots.findIndex((s) => s.id === `obra:${site.id}`);
  if (spot >= 0) spots.splice(spot, 1);
  const at = sites.indexOf(site);
  if (at >= 0) sites.splice(at, 1);
}

/** Delivers all materials that a site needs and the player has. */
export function deliverSite(site: Site): void {
  if (site.work) {
    toast(`Os construtores estão trabalhando: ${workPct(site.work)}% pronto.`);
    return;
  }
  const busy = SITE_KINDS[site.type]?.busy?.(site);
  if (busy) {
    toast(busy);
    return;
  }
  const notes: string[] = [];
  for (const [item, need] of Object.entries(costOf(site))) {
    const n = Math.min(have(item), need - (site.got[item] ?? 0));
    if (n < 1) continue;
    take(item, n);
    site.got[item] = (site.got[item] ?? 0) + n;
    notes.push(`+${itemCountText(n, item)}`);
  }
  const missing = missingMaterialsText(site);
  if (!notes.length && missing) {
    toast(`${capitalize(falta(missing))} para ${withArticle(BUILDS[site.type]?.name ?? '')}.`);
    return;
  }
  if (notes.length) {
    floatText(pointAbove(site, 1.6), notes.join(' · '), 'info');
    sfx.till();
  }
  refreshSite(site);
  if (missing) toast(`Ainda ${falta(missing)}.`);
  else if (SITE_KINDS[site.type]) SITE_KINDS[site.type]?.ready(site);
  else startWork('site', site.id);
}

const findSite = (id: number) => sites.find((s) => s.id === id);

SPOT_KINDS.obra = {
  use: (ref) => {
    const site = findSite(Number(ref));
    if (site) deliverSite(site);
  },
  verb: 'Entregar',
  shared: true,
};

WORK_KINDS.site = {
  plan: (id) => {
    const site = findSite(id);
    const row = site && BUILDS[site.type];
    if (!site || !row) return null;
    const { x, z, rot } = site;
    const { w, d, name } = row;
    return { site, x, z, rot, w, d, name, total: workTime(site.type) };
  },
  finish: ({ site }) => {
    if (site && sites.includes(site)) completeSite(site);
  },
};

/** Replaces a site with the finished building. */
export function completeSite(site: Site): void {
  const { type, x, z, rot } = site;
  const row = BUILDS[type];
  if (!row) return;
  removeSiteVisual(site);
  const built = addBuilding(type, x, z, rot);
  const { w, d } = dims(type);
  burst({ x, y: 0.8, z }, 0xc9a46a, 26, 3, 4, 0.8);
  ringFx({ x, y: 0, z }, 0xfff3c4, 0.4, Math.max(w, d, 2) * 0.8, 0.8);
  sfx.level();
  shake(0.2);
  reward('obras', XP.obra);
  const [title, sub] = row.ready ?? [
    `${row.name} pront${articleOf(row.name)}`,
    row.done ??
      (countAnimalsIn(built) ? 'Os animais sem abrigo já foram para lá' : 'Já dá para usar'),
  ];
  newsTitle(title, sub);
}

/** Cancels a site, and returns materials and coins. */
export const cancelSite = deed('cancelsite', { id: listIndex }, ({ id }) => {
  const site = findSite(id);
  if (!site) return;
  if (site.work) stopWork(site.work);
  for (const [item, n] of Object.entries(site.got)) give(item, n);
  refund(BUILDS[site.type]?.coins ?? 0, 'obras');
  removeSiteVisual(site);
  toast('Obra cancelada. Materiais e moedas devolvidos.');
});

/** Rows: [id, type, x, z, quarter turns, delivered materials, seconds that the builders have worked]. */
export const sitesSection = section({
  read: v.pipe(
    lenientList(
      v.tuple([
        ...PLACEMENT_SCHEMAS,
        orDefault(counts, {}),
        orDefault(v.nullable(finiteNumber(0)), null),
      ]),
    ),
    v.transform(limitToLand),
  ),
  write: () =>
    sites.map((site) => {
      const own = SITE_KINDS[site.type]?.save?.(site);
      const seconds = own ?? (site.work ? Math.round(10 * site.work.t) / 10 : null);
      return [site.id, site.type, site.x, site.z, site.rot, { ...site.got }, seconds];
    }),
  clear: () => {
    for (const site of [...sites]) removeSiteVisual(site);
  },
  load: (saved = []) => {
    for (const [id, type, x, z, rot, got, seconds] of saved) {
      if (!Object.hasOwn(BUILDS, type)) continue;
      const site = addSite(type, x, z, rot, got, id);
      const kind = SITE_KINDS[type];
      if (kind) {
        if (seconds !== null) kind.load?.(site, seconds);
      } else if (!siteMissing(site).length) {
        // all materials are there, so builders must be at work, even if a damaged save doesn't say so
        startWork('site', site.id, Math.max(0.1, seconds ?? 0));
      }
    }
  },
});

SHARED.st = shared({
  now: () => sites.map(({ id, got }) => [id, { ...got }]),
  read: lenientList(v.tuple([integer(1), counts])),
  take: (list) => {
    for (const [id, got] of list) {
      const site = findSite(id);
      if (!site) continue;
      site.got = got;
      refreshSite(site);
    }
  },
});
STRUCTURE.sites = () =>
  sites.map(({ id, type, x, z, rot, work }) => [id, type, x, z, rot, work ? 1 : 0]);

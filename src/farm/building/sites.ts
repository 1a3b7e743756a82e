import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { pointAbove } from '../../engine/core/points';
import {
  counts,
  finiteNumber,
  integer,
  listSkippingInvalid,
  orDefault,
} from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { scene } from '../../engine/core/stage';
import { articleOf, capitalize, falta, withArticle } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { shake } from '../../engine/effects/shake';
import { buildSite } from '../../engine/models/site';
import { sfx } from '../../engine/sound/sfx';
import { findSpot, spots } from '../../engine/world/spots';
import { countAnimalsIn } from '../animals/animals';
import { give, have, missingGoodsText, take } from '../bag';
import { reserveId, type Site, sites } from '../buildings';
import {
  BUILDS,
  costText,
  dims,
  dropExcessBuildings,
  footprint,
  isSmallBuilding,
  PLACEMENT_SCHEMAS,
} from '../catalogue';
import { deed, wholeNumberSchema } from '../deed';
import { XP } from '../experience';
import { itemCountText } from '../items';
import { refund, reward } from '../money';
import { showNewsBanner } from '../news';
import { toast } from '../page';
import { defineSyncedState, RELOAD_GUESTS_WHEN_CHANGED, STATES_BY_MESSAGE_KEY } from '../shared';
import { SPOT_KINDS } from '../use';
import { addBuilding } from './building';
import { plannedWorkDuration, startWork, stopWork, WORK_KINDS, workPct } from './works';

declare module '../buildings' {
  interface Site {
    /** model: stakes, rope and the pile of planks */
    model?: ReturnType<typeof buildSite>;
  }
}

/** How a special type of site behaves, e.g. the renovation of the house. */
export interface SiteKind {
  /** called when all materials have been delivered */
  onDelivered(site: Site): void;
  /** returns a message that says why the site takes no materials now; null if it does */
  whyNoDelivery?(site: Site): string | null;
  /** returns the site's own timer in seconds, for the saved game */
  getTimer?(site: Site): number | null;
  /** restores the site's own timer from the saved game */
  restoreTimer?(site: Site, seconds: number): void;
  onAdded?(site: Site): void;
  onRemoved?(site: Site): void;
}

/** Types of sites with special behaviour, by key in `BUILDS`. */
export const SITE_KINDS: Record<string, SiteKind> = {};

const costOf = ({ type }: Site) => BUILDS[type]?.cost ?? {};

/** Returns the materials that a site still needs. */
export const siteMissing = (site: Site) =>
  Object.entries(costOf(site))
    .filter(([item, neededCount]) => (site.delivered[item] ?? 0) < neededCount)
    .map(([item]) => item);

/** True if the player carries something that a site still needs. */
export const canDeliver = hook((site: Site) => siteMissing(site).some((item) => have(item) > 0));

/** Returns what a site still needs: "3 madeiras e 2 pedras", or '' if nothing. */
export const missingMaterialsText = (site: Site) =>
  missingGoodsText(costOf(site), 0, (item) => site.delivered[item] ?? 0);

/** Adds a construction site. */
export function addSite(
  type: string,
  x: number,
  z: number,
  quarterTurns = 0,
  initialMaterials: Record<string, number> = {},
  id?: number,
): Site {
  const def = BUILDS[type];
  if (!def) throw new Error(`Não há no catálogo: ${type}`);
  const materials: Record<string, number> = {};
  for (const item in def.cost) {
    materials[item] = Object.hasOwn(initialMaterials, item)
      ? Math.min(initialMaterials[item] ?? 0, def.cost[item] ?? 0)
      : 0;
  }
  const site: Site = { id: reserveId(id), type, x, z, quarterTurns, delivered: materials };
  const { width, depth } = def;
  site.model = buildSite(Math.max(width, 1.2), Math.max(depth, 1.2));
  site.model.group.position.set(x, 0, z);
  site.model.group.rotation.y = (quarterTurns * Math.PI) / 2;
  scene.add(site.model.group);
  sites.push(site);
  const margin = isSmallBuilding(type) ? 0.6 : 0;
  const coveredGround = footprint(type, x, z, quarterTurns);
  spots.push({
    id: `obra:${site.id}`,
    x,
    z,
    radius: Math.max(width, depth) / 2,
    rect: {
      x0: coveredGround.x0 - margin,
      x1: coveredGround.x1 + margin,
      z0: coveredGround.z0 - margin,
      z1: coveredGround.z1 + margin,
    },
    label: `Obra: ${def.name}`,
    hint: '',
    // the Use action ignores the site unless the player can bring something
    get semPerto() {
      return !!site.work || !canDeliver(site);
    },
  });
  SITE_KINDS[type]?.onAdded?.(site);
  refreshSite(site);
  return site;
}

/** Updates the model and the hint after a delivery. */
export function refreshSite(site: Site): void {
  const cost = costOf(site);
  const sum = (materials: Record<string, number>) =>
    Object.values(materials).reduce((a, b) => a + b, 0);
  const deliveredShare = sum(cost) ? sum(site.delivered) / sum(cost) : 1;
  if (site.model) site.model.plankPile.scale.y = 0.2 + 2.2 * deliveredShare;
  const spot = findSpot(`obra:${site.id}`);
  const deliveryHint = `${costText(cost, site.delivered)} · clique para entregar`;
  if (spot) spot.hint = () => (site.work ? `Em obra: ${workPct(site.work)}%` : deliveryHint);
}

/** Removes a construction site. */
export function removeSiteVisual(site: Site): void {
  if (site.model) {
    site.model.group.removeFromParent();
    site.model.fill.geometry.dispose();
    site.model.fill.material.dispose();
  }
  SITE_KINDS[site.type]?.onRemoved?.(site);
  const spotIndex = spots.findIndex((s) => s.id === `obra:${site.id}`);
  if (spotIndex >= 0) spots.splice(spotIndex, 1);
  const siteIndex = sites.indexOf(site);
  if (siteIndex >= 0) sites.splice(siteIndex, 1);
}

/** Delivers all materials that a site needs and the player has. */
export function deliverSite(site: Site): void {
  if (site.work) {
    toast(`Os construtores estão trabalhando: ${workPct(site.work)}% pronto.`);
    return;
  }
  const refusal = SITE_KINDS[site.type]?.whyNoDelivery?.(site);
  if (refusal) {
    toast(refusal);
    return;
  }
  const deliveredTexts: string[] = [];
  for (const [item, needed] of Object.entries(costOf(site))) {
    const count = Math.min(have(item), needed - (site.delivered[item] ?? 0));
    if (count < 1) continue;
    take(item, count);
    site.delivered[item] = (site.delivered[item] ?? 0) + count;
    deliveredTexts.push(`+${itemCountText(count, item)}`);
  }
  const missingMaterials = missingMaterialsText(site);
  if (!deliveredTexts.length && missingMaterials) {
    toast(
      `${capitalize(falta(missingMaterials))} para ${withArticle(BUILDS[site.type]?.name ?? '')}.`,
    );
    return;
  }
  if (deliveredTexts.length) {
    floatText(pointAbove(site, 1.6), deliveredTexts.join(' · '), 'info');
    sfx.till();
  }
  refreshSite(site);
  if (missingMaterials) toast(`Ainda ${falta(missingMaterials)}.`);
  else if (SITE_KINDS[site.type]) SITE_KINDS[site.type]?.onDelivered(site);
  else startWork('site', site.id);
}

const findSite = (id: number) => sites.find((s) => s.id === id);

SPOT_KINDS.obra = {
  use: (siteId) => {
    const site = findSite(Number(siteId));
    if (site) deliverSite(site);
  },
  buttonLabel: 'Entregar',
  changesFarm: true,
};

WORK_KINDS.site = {
  plan: (id) => {
    const site = findSite(id);
    const def = site && BUILDS[site.type];
    if (!site || !def) return null;
    const { x, z, quarterTurns } = site;
    const { width, depth, name } = def;
    return {
      site,
      x,
      z,
      quarterTurns,
      width,
      depth,
      name,
      duration: plannedWorkDuration(site.type),
    };
  },
  finish: ({ site }) => {
    if (site && sites.includes(site)) completeSite(site);
  },
};

/** Replaces a site with the finished building. */
export function completeSite(site: Site): void {
  const { type, x, z, quarterTurns } = site;
  const def = BUILDS[type];
  if (!def) return;
  removeSiteVisual(site);
  const building = addBuilding(type, x, z, quarterTurns);
  const { width, depth } = dims(type);
  burst({ x, y: 0.8, z }, 0xc9a46a, 26, 3, 4, 0.8);
  ringFx({ x, y: 0, z }, 0xfff3c4, 0.4, Math.max(width, depth, 2) * 0.8, 0.8);
  sfx.level();
  shake(0.2);
  reward('obras', XP.obra);
  const [title, subtitle] = def.ready ?? [
    `${def.name} pront${articleOf(def.name)}`,
    def.finishedSubtitle ??
      (countAnimalsIn(building) ? 'Os animais sem abrigo já foram para lá' : 'Já dá para usar'),
  ];
  showNewsBanner(title, subtitle);
}

/** Cancels a site, and returns materials and coins. */
export const cancelSite = deed('cancelsite', { id: wholeNumberSchema }, ({ id }) => {
  const site = findSite(id);
  if (!site) return;
  if (site.work) stopWork(site.work);
  for (const [item, amount] of Object.entries(site.delivered)) give(item, amount);
  refund(BUILDS[site.type]?.coins ?? 0, 'obras');
  removeSiteVisual(site);
  toast('Obra cancelada. Materiais e moedas devolvidos.');
});

/** Saves each site as [id, type, x, z, quarter turns, delivered materials, seconds that the builders have worked]. */
export const sitesSection = section({
  read: v.pipe(
    listSkippingInvalid(
      v.tuple([
        ...PLACEMENT_SCHEMAS,
        orDefault(counts, {}),
        orDefault(v.nullable(finiteNumber(0)), null),
      ]),
    ),
    v.transform(dropExcessBuildings),
  ),
  write: () =>
    sites.map((site) => {
      const ownTimer = SITE_KINDS[site.type]?.getTimer?.(site);
      const seconds = ownTimer ?? (site.work ? Math.round(10 * site.work.elapsed) / 10 : null);
      return [
        site.id,
        site.type,
        site.x,
        site.z,
        site.quarterTurns,
        { ...site.delivered },
        seconds,
      ];
    }),
  clear: () => {
    for (const site of [...sites]) removeSiteVisual(site);
  },
  load: (saved = []) => {
    for (const [id, type, x, z, quarterTurns, delivered, seconds] of saved) {
      if (!Object.hasOwn(BUILDS, type)) continue;
      const site = addSite(type, x, z, quarterTurns, delivered, id);
      const siteKind = SITE_KINDS[type];
      if (siteKind) {
        if (seconds !== null) siteKind.restoreTimer?.(site, seconds);
      } else if (!siteMissing(site).length) {
        // all materials have been delivered, so builders must be at work, even if no `seconds` were saved
        startWork('site', site.id, Math.max(0.1, seconds ?? 0));
      }
    }
  },
});

/** Synchronises the materials that have been delivered to each site. */
STATES_BY_MESSAGE_KEY.st = defineSyncedState({
  getState: () => sites.map(({ id, delivered }) => [id, { ...delivered }]),
  schema: listSkippingInvalid(v.tuple([integer(1), counts])),
  applyState: (rows) => {
    for (const [id, delivered] of rows) {
      const site = findSite(id);
      if (!site) continue;
      site.delivered = delivered;
      refreshSite(site);
    }
  },
});
RELOAD_GUESTS_WHEN_CHANGED.sites = () =>
  sites.map(({ id, type, x, z, quarterTurns, work }) => [
    id,
    type,
    x,
    z,
    quarterTurns,
    work ? 1 : 0,
  ]);

import type { TemplateResult } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { have } from '../../farm/bag';
import { countOf } from '../../farm/items';
import {
  MISSOES,
  type MissionDef,
  type MissionPlacard,
  missaoFeita,
  story,
} from '../../places/story/mission';
import { AWAITED } from '../../shell/market/trade';

// The story after the first mission: a chain of missions, each a row of steps. How a kind of step is
// told and ended stands in STEP_KINDS, who takes part in RECEIVERS, and the missions are data.
//
//   addMission('rede', { title: 'A rede furada', giver: 'tonico', after: 'bosque', …, steps: [
//     { kind: 'entregar', who: 'tonico', items: { madeira: 12 }, text: '…', lembra: '…', fim: '…' },
//   ] });

export type Items = Readonly<Record<string, number>>;

export interface MissionStep {
  /** a row of STEP_KINDS */
  kind: string;
  /** on the sign */
  text: string;
  /** who takes the goods: a row of RECEIVERS */
  who?: string;
  items?: Items;
  /** what the player gets when the step is done */
  give?: Items;
  /** the receiver's line while something is missing, and while he takes the goods */
  lembra?: string;
  fim?: string;
  /** said before `fim` when the goods were there at the offer already */
  jaTem?: string;
  /** Tonico's line on the farm while somebody else waits for the goods */
  tonico?: string;
  /** the mission with which the story goes on at once: the receiver offers it, or sends the player on */
  depois?: string;
  /** of the island's repair, and seconds that it takes */
  stage?: number;
  sec?: number;
}

/** A mission of several steps. */
export interface CampDef extends MissionDef {
  /** must be done before the chain offers this one; empty for one outside it */
  after: string;
  /** lines of the offer, and the one said when it is repeated */
  offer: readonly string[];
  volta?: string;
  aceita?: string;
  recusa?: string;
  /** what stands on the card */
  card: TemplateResult | string;
  steps: readonly MissionStep[];
}

const CHAINED: Record<string, CampDef> = {};

/** The order in which missions are offered. Only ever add to its end. */
export const CAMP: string[] = [];

/** Brings a mission into the game; one outside the chain is offered by its own room. */
export function addMission(id: string, def: CampDef, inChain = true): void {
  const row = { ...def, span: [0, def.steps.length - 1] as const };
  MISSOES[id] = CHAINED[id] = row;
  if (inChain) CAMP.push(id);
}

/** The running mission, if it has steps of this kind, and its step. */
export const campDef = () => (story.missao ? CHAINED[story.missao.id] : undefined);
export const campStep = () => campDef()?.steps[story.missao?.step ?? 0];

AWAITED.campanha = (k) => (story.missao?.flags.pago ? 0 : (campStep()?.items?.[k] ?? 0));

const entries = (items: Items = {}) => Object.entries(items);

/** Of an item, what the running mission has handed out: it counts as there, wherever it has gone since. */
const handedOut = (k: string) =>
  (campDef()?.steps ?? [])
    .slice(0, story.missao?.step)
    .reduce((sum, { give }) => sum + (give?.[k] ?? 0), 0);

/** How many of the n that a mission asks for are there. */
export const campTem = (k: string, n: number) =>
  story.missao?.flags.pago ? n : Math.min(n, Math.max(have(k), handedOut(k)));

export const campHas = (items?: Items) => entries(items).every(([k, n]) => campTem(k, n) >= n);

/** "5/12 madeiras · 4/4 palhas" */
export const campConta = (items?: Items) =>
  entries(items)
    .map(([k, n]) => `${campTem(k, n)}/${countOf(n, k)}`)
    .join(' · ');

/** "−12 madeiras · −4 palhas" */
export const given = (items?: Items) =>
  entries(items)
    .map(([k, n]) => `−${countOf(n, k)}`)
    .join(' · ');

export type Offer = CampDef & { id: string };
export const offerOf = (id: string): Offer | null => {
  const def = CHAINED[id];
  return def ? { ...def, id } : null;
};

/** The first one of the chain that isn't done. */
export const campProxima = () => CAMP.find((id) => !missaoFeita(id));

/** The mission that comes next, if it is anybody's or this giver's; none while one runs. */
export function campSegue(giver?: string): Offer | null {
  const id = story.missao ? undefined : campProxima();
  const next = id === undefined ? null : offerOf(id);
  // in older games the first mission was another one: who had gone on from there plays it before the rest
  if (!next || !missaoFeita('bosque') || !missaoFeita(next.after)) return null;
  return !giver || next.giver === giver ? next : null;
}

/** The next mission that is on offer now. */
export const campOfertaDe = hook(campSegue);

// --- tables that later chapters fill ---

export interface StepKind {
  /** what the sign says */
  sign(step: MissionStep): MissionPlacard;
  /** Says no as long as the step isn't done: a guest's device may be wrong. */
  done?(step: MissionStep): boolean;
}
export const STEP_KINDS: Record<string, StepKind> = {};

/** Who takes goods: what the sign says, given its text with the counts. */
export const RECEIVERS: Record<string, (text: string) => MissionPlacard> = {};

/** What the sign says of somebody who has a mission to offer, by giver. */
export const OFFERS: Record<string, () => MissionPlacard> = {};

import type { TemplateResult } from 'lit-html';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { pointAbove } from '../../engine/core/points';
import {
  finiteNumber,
  integer,
  listSkippingInvalid,
  orDefault,
  text,
} from '../../engine/core/schemas';
import { articleOf, capitalize, falta, fmtTime } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { missingGoodsText, take } from '../../farm/bag';
import { defineBuildingFields } from '../../farm/building/building-fields';
import { type Building, buildings } from '../../farm/buildings';
import { deed, keySchema, positiveCountSchema, wholeNumberSchema } from '../../farm/deed';
import { itemCountText, itemName } from '../../farm/items';
import { showNews } from '../../farm/news';
import { toast } from '../../farm/page';
import type { Attendant, WorkPlace } from './attendant';

/** An item that the player can put into a station now. */
export interface StationOption {
  /** the item's key */
  item: string;
  name: string;
  icon: string;
  /** how many of the item the player has */
  ownedCount: number;
  hint: string;
}

/** An order at a station, in progress or finished. */
export interface StationJob {
  /** key of the item that was put in */
  item: string;
  /** how many of the item were put in */
  count: number;
  /** the goods that the order produces */
  goods: { item: string; count: number };
  /** seconds worked so far */
  workedTime: number;
  /** seconds needed */
  total: number;
  /** true once the goods are finished */
  done: boolean;
}

declare module '../../farm/buildings' {
  interface Building {
    /** the current order, if this is a station */
    job?: StationJob | null;
    /** points left over from the last order of a compost bin; the next order uses them */
    leftoverPoints?: number;
    /** the person who works at this building */
    attendant?: Attendant;
  }
}

/** A type of station: a building that turns goods into others. */
export interface StationDef {
  title: string;
  icon: string;
  /** the attendant's job title: "Moleiro", "Moleira" */
  jobTitles: readonly [man: string, woman: string];
  /** height of the mark over the building, in metres; 2.7 if absent */
  markHeight?: number;
  intro: string;
  workPlace: WorkPlace;
  /** where the attendant waits with the finished goods, relative to the building; at their place of work if absent */
  waitPos?: { x: number; y: number; z: number };
  /** second line of the station's label while there is no order */
  idleHint: string;
  /** first word on the order button: "Moer" */
  orderVerb: string;
  /** what the player puts in, as the order button names it after the count: "1 grão", "4 grãos" */
  countedNoun: [one: string, many: string];
  /** message when the player has nothing to put in */
  noItemsText: string;
  /** what will be added later, as the panel's last line */
  plannedText?: string;

  options(building: Building): StationOption[];
  /** largest order that the player's level allows */
  maxCountByLevel(): number;
  /** largest order for which the player has the material */
  maxCountByMaterial(building: Building, option: StationOption): number;
  /** the goods that an order for `count` items produces */
  producedGoods(
    building: Building,
    option: StationOption,
    count: number,
  ): { item: string; count: number };
  /** the materials that an order uses up, by item */
  cost(building: Building, option: StationOption, count: number): Record<string, number>;
  /** seconds that the order takes at normal speed */
  workSeconds(building: Building, option: StationOption, count: number): number;
  /** describes the order in progress: "Moendo 4 milhos" */
  progressText(job: StationJob): string;
  /** puts the finished goods into the backpack; returns a message on how to use them */
  give(building: Building, job: StationJob): string;
  /** the panel's header: how much the player has of the goods, and of materials such as wood */
  stockHtml(building: Building): TemplateResult;

  /** updates the model to what the building holds */
  updateModel?(building: Building): void;
  /** message when `maxCountByMaterial` allows no order */
  noMaterialText?(building: Building, option: StationOption): string;
  /** message when `count` is too small to produce anything */
  tooLittleText?(building: Building, option: StationOption, count: number): string;
  /** details of an order, shown before it starts */
  note?(
    building: Building,
    option: StationOption,
    count: number,
    goods: { item: string; count: number },
  ): string;
  /** called when an order starts: the compost bin stores its leftover points */
  onStart?(building: Building, option: StationOption, count: number): void;
  /** current speed of the work; 1 if absent */
  workSpeed?(): number;
  /** animates the attendant at work, instead of `npcWork` */
  animateAttendant?(building: Building, attendant: Attendant, dt: number, isNear: boolean): void;
  /** animates the building, with or without an order */
  animateBuilding?(building: Building, dt: number, isWorking: boolean): void;
  /** another card of the panel, shown below the order */
  extraCard?(building: Building): TemplateResult;
}

/** Stations by building type. */
export const STATIONS: Record<string, StationDef> = {};

/** Returns the type of a station; undefined for other buildings. */
export const stationDefOf = ({ type }: Building) =>
  Object.hasOwn(STATIONS, type) ? STATIONS[type] : undefined;

/** Returns the station with that building id, and its type; null if there is none. */
export function stationOf(id: number): { building: Building; def: StationDef } | null {
  const building = buildings.find((candidate) => candidate.id === id);
  const def = building && stationDefOf(building);
  return def ? { building, def } : null;
}

/** Largest order that the player's level allows. */
export const stationCap = (def: StationDef) => Math.max(1, Math.floor(def.maxCountByLevel()));
/** Largest order that is possible now. */
export const stationMax = (building: Building, def: StationDef, option: StationOption) =>
  Math.max(0, Math.min(stationCap(def), Math.floor(def.maxCountByMaterial(building, option))));

/** The attendant's job title with its article: "A moleira". */
export const attendantTitle = ({ attendant }: Building, { jobTitles }: StationDef) =>
  attendant?.isWoman ? `A ${jobTitles[1].toLowerCase()}` : `O ${jobTitles[0].toLowerCase()}`;

/** Describes the finished goods: "8 rações prontas". */
export const finishedGoodsText = ({ goods }: StationJob) =>
  `${itemCountText(goods.count, goods.item)} pront${articleOf(itemName(goods.item), goods.count)}`;

/** Called when an order starts: an attendant who has a voice says a line. */
export const stationOrderStarted = hook((_building: Building): void => {});

/** Puts `n` of an item into a station, and starts the order. */
export const stationStart = deed(
  'st',
  { id: wholeNumberSchema, k: keySchema, n: orDefault(positiveCountSchema, 1) },
  ({ id, k: item, n: count }) => {
    const station = stationOf(id);
    if (!station) return;
    const { building, def } = station;
    const refusal = startOrder(building, def, item, count);
    if (refusal) toast(refusal);
  },
);

/** Starts an order. Returns a message if that isn't possible. */
function startOrder(
  building: Building,
  def: StationDef,
  item: string,
  wantedCount: number,
): string | undefined {
  if (building.job) {
    return building.job.done
      ? 'Pegue o que está pronto antes de encomendar mais.'
      : 'Ainda não terminou. Espere ficar pronto.';
  }
  const option = def.options(building).find((option) => option.item === item);
  if (!option) return 'Você não tem isso na mochila.';
  const maxCount = stationMax(building, def, option);
  if (maxCount < 1) return def.noMaterialText?.(building, option) ?? 'Falta material.';
  const count = clamp(Math.trunc(wantedCount), 1, maxCount);
  const goods = def.producedGoods(building, option, count);
  if (!(goods.count >= 1))
    return def.tooLittleText?.(building, option, count) ?? 'Muito pouco para fazer.';
  const cost = def.cost(building, option, count);
  const missingMaterials = missingGoodsText(cost);
  if (missingMaterials) return `${capitalize(falta(missingMaterials))}.`;

  const totalTime = def.workSeconds(building, option, count);
  for (const [material, quantity] of Object.entries(cost)) take(material, quantity);
  def.onStart?.(building, option, count);
  building.job = { item, count, goods, workedTime: 0, total: totalTime, done: false };
  stationOrderStarted(building);
  sfx.level();
  toast(
    `${def.title}: ${def.progressText(building.job).toLowerCase()} · pronto em ${fmtTime(totalTime)}.`,
  );
  def.updateModel?.(building);
  return undefined;
}

/** Advances the order by `seconds` at the station's current speed. True if that finished it. */
function advanceOrder(building: Building, def: StationDef, seconds: number): boolean {
  const { job } = building;
  if (!job || job.done) return false;
  job.workedTime = Math.min(job.total, job.workedTime + seconds * (def.workSpeed?.() ?? 1));
  if (job.workedTime < job.total) return false;
  job.done = true;
  def.updateModel?.(building);
  return true;
}

/** Advances a station's order while the game runs, and announces the finished goods. */
export function updateOrder(building: Building, def: StationDef, dt: number): void {
  if (!advanceOrder(building, def, dt) || !building.job) return;
  sfx.level();
  showNews(`${def.title}: ${finishedGoodsText(building.job)}! Vá buscar.`);
}

/** Advances a station's order after an absence. Returns the goods if that finished it. */
export function stationRun(building: Building, seconds: number): StationJob['goods'] | null {
  const def = stationDefOf(building);
  return def && advanceOrder(building, def, seconds) ? (building.job?.goods ?? null) : null;
}

/** Takes the finished goods from a station. */
export const stationTake = deed('st-take', { id: wholeNumberSchema }, ({ id }) => {
  const station = stationOf(id);
  const job = station?.building.job;
  if (!station || !job?.done) return;
  const { building, def } = station;
  const message = def.give(building, job);
  building.job = null;
  sfx.pickup();
  floatText(
    pointAbove(building, 2.2),
    `+${itemCountText(job.goods.count, job.goods.item)}`,
    'gold',
  );
  if (message) toast(message);
  def.updateModel?.(building);
});

/** Second line of a station's label. */
export function stationSub(building: Building): string {
  const def = stationDefOf(building);
  if (!def) return '';
  if (!building.job) return def.idleHint;
  if (building.job.done) return `${finishedGoodsText(building.job)}: toque para pegar`;
  return `${def.progressText(building.job)} · ${Math.floor((100 * building.job.workedTime) / building.job.total)}%`;
}

// --- saved game ---

/** An order in the saved game: [item, count, goods, count of the goods, seconds worked, seconds needed, finished]. */
const jobSchema = v.pipe(
  v.tuple([
    text(40),
    integer(1),
    text(40),
    integer(1),
    finiteNumber(0),
    finiteNumber(0.1),
    orDefault(integer(0, 1), 0),
  ]),
  v.transform(
    ([item, count, goodsItem, goodsCount, workedTime, totalTime, doneFlag]): StationJob => {
      return {
        item,
        count,
        goods: { item: goodsItem, count: goodsCount },
        workedTime: Math.min(workedTime, totalTime),
        total: totalTime,
        done: doneFlag === 1,
      };
    },
  ),
);

const saveJob = ({
  item,
  count,
  goods,
  workedTime,
  total: totalTime,
  done: isDone,
}: StationJob) => [
  item,
  count,
  goods.item,
  goods.count,
  Math.round(10 * workedTime) / 10,
  totalTime,
  isDone ? 1 : 0,
];

type SavedStation = [buildingId: number, job: StationJob | null, leftoverPoints: number];

/** Returns a station with an unfinished order, made from the data of an older saved game. */
const savedStationWithOrder = (
  id: number,
  item: string,
  goodsItem: string,
  count: number,
  seconds: number,
  leftoverPoints = 0,
) =>
  [
    id,
    {
      item,
      count,
      goods: { item: goodsItem, count },
      workedTime: 0,
      total: seconds,
      done: false,
    },
    leftoverPoints,
  ] as SavedStation;
/** Returns a station with finished goods, made from the data of an older saved game. */
const savedStationWithGoods = (id: number, item: string, count: number, leftoverPoints = 0) =>
  [
    id,
    { item, count, goods: { item, count }, workedTime: 1, total: 1, done: true },
    leftoverPoints,
  ] as SavedStation;

/** Stations in older saved games: [building id, items pending or points, unused, goods ready]. */
const oldStationsSchema = listSkippingInvalid(
  v.tuple([integer(), orDefault(integer(), 0), v.unknown(), orDefault(integer(), 0)]),
);

/**
 * Converts the mills, compost bins and workbenches of older saved games, which stored each type separately. Unfinished
 * work isn't lost: it becomes an order, or is added to the finished goods.
 */
function convertOldStations(savedData: Readonly<Record<string, unknown>>): SavedStation[] {
  const readOldStations = (field: string) => {
    const list = v.safeParse(oldStationsSchema, savedData[field]);
    return list.success ? list.output : [];
  };
  const millStations = readOldStations('celeiro').flatMap(([id, pending, , ready]) => {
    if (ready) return [savedStationWithGoods(id, 'racao', ready + pending)];
    return pending ? [savedStationWithOrder(id, 'milho', 'racao', pending, pending * 2)] : [];
  });
  const compostStations = readOldStations('compost').map(([id, points, , ready]) => {
    const fertiliserCount = Math.floor(points / 4);
    const leftoverPoints = points % 4;
    if (ready) return savedStationWithGoods(id, 'adubo', ready + fertiliserCount, leftoverPoints);
    return fertiliserCount
      ? savedStationWithOrder(
          id,
          'gosma',
          'adubo',
          fertiliserCount,
          fertiliserCount * 15,
          leftoverPoints,
        )
      : ([id, null, leftoverPoints] as SavedStation);
  });
  const savedBenches = v.safeParse(
    listSkippingInvalid(
      v.tuple([
        integer(),
        text(40),
        integer(1),
        finiteNumber(0),
        finiteNumber(0.1),
        orDefault(integer(0, 1), 0),
      ]),
    ),
    savedData.carpintarias,
  );
  const benchStations = (savedBenches.success ? savedBenches.output : []).map(
    ([id, item, count, workedTime, totalTime, doneFlag]) =>
      [
        id,
        {
          item,
          count,
          goods: { item, count },
          workedTime,
          total: totalTime,
          done: doneFlag === 1,
        },
        0,
      ] as SavedStation,
  );
  return [...millStations, ...compostStations, ...benchStations];
}

defineBuildingFields(
  'estacoes',
  stationDefOf,
  {
    job: { read: v.nullable(jobSchema), write: (job) => job && saveJob(job) },
    leftoverPoints: orDefault(integer(), 0),
  },
  {
    afterLoad: (building, { job: previousJob }, isFromHost) => {
      const newJob = building.job;
      // keeps a guest's own progress while it is close to the host's, so that the progress display doesn't jump
      if (
        isFromHost &&
        previousJob &&
        newJob &&
        previousJob.done === newJob.done &&
        Math.abs(previousJob.workedTime - newJob.workedTime) <= 1.5
      )
        building.job = previousJob;
      stationDefOf(building)?.updateModel?.(building);
    },
    readOldSave: convertOldStations,
  },
);

import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { articleOf, capitalize, falta, plural, um, withArticle } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { have, take } from '../../farm/bag';
import { type Building, buildings, findBuilding } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { CYCLE } from '../../farm/clock';
import { itemName } from '../../farm/items';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { criaChega, randomSex } from '../arriving';
import { CRIA, criaCasa, criaNome } from '../kinds';
import { criaLares, criaLarNome, criaTemMacho, criaTeto } from '../places';
import { CRIA_OPS, criaAsk } from '../requests';
import { chocVisual } from './figure';

declare module '../../farm/money' {
  interface Counters {
    chocados: number;
  }
}

/** An egg in a hatchery. */
export interface HatchSlot {
  /** item key of the egg */
  k: string;
  /** kind of animal that hatches from it */
  t: string;
  /** dawns until it hatches or fails */
  d: number;
  /** true if it has hatched */
  p: boolean;
  /** true if it has failed */
  x: boolean;
}

declare module '../../farm/buildings' {
  interface Building {
    /** the eggs in a hatchery, the oldest first */
    choc?: HatchSlot[];
  }
}

/** Number of eggs that a hatchery holds. */
export const CHOC_CAP = 6;
/** Probability that an egg hatches. */
export const CHOC_CHANCE = 0.65;

/** Returns the hatchery with that building id. */
export function hatcheryOf(id: number) {
  const building = findBuilding(id);
  return building?.type === 'chocadeira' ? building : undefined;
}

/** Kind of animal that hatches from an egg; undefined for other items. */
export const chocTipo = (k: string) => Object.keys(CRIA).find((type) => CRIA[type]?.ovo === k);

/** True until the egg has hatched or failed: the player can't take it out before. */
export const isHatching = (slot: HatchSlot) => !slot.p && !slot.x;

/** Time until an egg hatches, by the game's clock: "4d 12h". */
export function chocFalta({ d: dawnsLeft }: HatchSlot): string {
  const hours = Math.max(1, Math.ceil((dawnsLeft - 1) * 24 + (1 - game.t / CYCLE) * 24));
  const days = Math.floor(hours / 24);
  return days ? `${days}d ${hours % 24}h` : `${hours}h`;
}

/** Second line of a hatchery's label. */
export function chocSub({ choc = [] }: Building): string {
  const done = choc.filter((slot) => !isHatching(slot)).length;
  if (!choc.length) return 'Vazia: ponha ovos para chocar';
  return `${choc.length - done} chocando${done ? ` · ${done} para você ver` : ''}`;
}

/** Puts one egg of a kind into a hatchery, or as many as fit if `all` is set. */
export const chocPoe = (id: number, k: string, all = false) => criaAsk('choca', { id, k, t: all });

CRIA_OPS.choca = ({ id, k, t: all }) => {
  const building = hatcheryOf(id);
  const type = chocTipo(k);
  const def = type && CRIA[type];
  if (!building || !def) return;
  building.choc ??= [];
  const room = CHOC_CAP - building.choc.length;
  if (room < 1) toast(`A chocadeira está cheia (${CHOC_CAP} ovos).`);
  else if (!criaTemMacho(type)) {
    toast(`Sem ${def.m.toLowerCase()} os ovos não chocam: compre ${um(def.m)} no mercado.`);
  } else if (have(k) < 1) toast(`Você não tem ${itemName(k).toLowerCase()}.`);
  else {
    const n = all ? Math.min(have(k), room) : 1;
    const dawnsLeft = def.choca ?? 1;
    take(k, n);
    for (let i = 0; i < n; i++)
      building.choc.push({ k, t: type, d: dawnsLeft, p: false, x: false });
    sfx.plant();
    chocVisual(building);
    const time = plural(dawnsLeft, 'dia', 'dias');
    toast(
      `${plural(n, 'ovo', 'ovos')} na chocadeira: ${time}. Ficam trancados até o fim; nem todos chocam.`,
    );
  }
};

/** Identifies an egg in a request by its kind and state: its index may have changed before the host handles it. */
const eggKey = ({ k, p, x }: HatchSlot) => `${k}:${p ? 'p' : x ? 'x' : ''}`;

/** Takes a chick out of a hatchery, or removes a failed egg. */
export function chocTira(id: number, n: number): boolean {
  const slot = hatcheryOf(id)?.choc?.[n];
  return !!slot && criaAsk('tira', { id, n, k: eggKey(slot) });
}

CRIA_OPS.tira = ({ id, n, k }) => {
  const building = hatcheryOf(id);
  const slots = building?.choc ?? [];
  const slot =
    !k || (slots[n] && eggKey(slots[n]) === k) ? slots[n] : slots.find((s) => eggKey(s) === k);
  if (!building || !slot) return;
  if (isHatching(slot)) {
    toast(`Ainda chocando: ${falta(chocFalta(slot))} para saber se nasce.`);
    return;
  }
  if (slot.p && !moveChickIn(slot.t)) return;
  slots.splice(slots.indexOf(slot), 1);
  if (slot.p) sfx.pickup();
  else sfx.plant();
  chocVisual(building);
};

/** Moves a chick into a house. False if there is no room: it stays in the hatchery. */
function moveChickIn(type: string): boolean {
  const def = CRIA[type];
  const chick = criaChega(type, randomSex(), def?.cresce);
  const [home] = criaLares(type);
  const who = def?.bb.toLowerCase() ?? '';
  const house = (BUILDS[criaCasa(type)]?.name ?? '').toLowerCase();
  if (chick) {
    const building = findBuilding(chick.home);
    toast(
      `${capitalize(withArticle(criaNome(chick)))} foi para ${withArticle(building ? criaLarNome(building) : house)}.`,
    );
  } else if (home) {
    toast(
      `Sem lugar: ${house} chei${articleOf(house)} (máximo ${criaTeto(home)} bichos). ${capitalize(withArticle(who))} espera aqui.`,
    );
  } else toast(`Você precisa de ${um(house)} ${house} para ${withArticle(who)} morar.`);
  return !!chick;
}

/** Updates all hatcheries at dawn. Returns the messages for the player. */
export function chocDawn(): string[] {
  return buildings.flatMap((building) => {
    const due = (building.choc ?? []).filter((slot) => isHatching(slot) && --slot.d <= 0);
    if (!due.length) return [];
    for (const slot of due) {
      slot.p = randomSource.next() < CHOC_CHANCE;
      slot.x = !slot.p;
    }
    chocVisual(building);
    const born = due.filter((slot) => slot.p).length;
    const lost = due.length - born;
    if (born) reward('chocados', 6, born);
    const news = born ? plural(born, 'filhote nasceu', 'filhotes nasceram') : 'nenhum ovo chocou';
    const rest = lost ? ` · ${plural(lost, 'ovo não chocou', 'ovos não chocaram')}` : '';
    return [`Chocadeira: ${news}${rest}. Passe lá para ver.`];
  });
}

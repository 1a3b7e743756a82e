import { game } from '../../engine/core/game';
import { chance } from '../../engine/core/random';
import { falta, oA, plural, the, um, upFirst } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { have, take } from '../../farm/bag';
import { type Building, buildingOf, buildings } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { CYCLE } from '../../farm/clock';
import { itemName } from '../../farm/items';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { criaChega, eitherSex } from '../arriving';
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
export function chocOf(id: number) {
  const b = buildingOf(id);
  return b?.type === 'chocadeira' ? b : undefined;
}

/** Kind of animal that hatches from an egg; undefined for other items. */
export const chocTipo = (k: string) => Object.keys(CRIA).find((type) => CRIA[type]?.ovo === k);

/** True until the egg has hatched or failed: the player can't take it out before. */
export const locked = (slot: HatchSlot) => !slot.p && !slot.x;

/** Time until an egg hatches, by the game's clock: "4d 12h". */
export function chocFalta({ d }: HatchSlot): string {
  const hours = Math.max(1, Math.ceil((d - 1) * 24 + (1 - game.t / CYCLE) * 24));
  const days = Math.floor(hours / 24);
  return days ? `${days}d ${hours % 24}h` : `${hours}h`;
}

/** Second line of a hatchery's label. */
export function chocSub({ choc = [] }: Building): string {
  const done = choc.filter((slot) => !locked(slot)).length;
  if (!choc.length) return 'Vazia: ponha ovos para chocar';
  return `${choc.length - done} chocando${done ? ` · ${done} para você ver` : ''}`;
}

/** Puts one egg of a kind into a hatchery, or as many as fit if `all` is set. */
export const chocPoe = (id: number, k: string, all = false) => criaAsk('choca', { id, k, t: all });

CRIA_OPS.choca = ({ id, k, t: all }) => {
  const b = chocOf(id);
  const type = chocTipo(k);
  const row = type && CRIA[type];
  if (!b || !row) return;
  b.choc ??= [];
  const room = CHOC_CAP - b.choc.length;
  if (room < 1) toast(`A chocadeira está cheia (${CHOC_CAP} ovos).`);
  else if (!criaTemMacho(type)) {
    toast(`Sem ${row.m.toLowerCase()} os ovos não chocam: compre ${um(row.m)} no mercado.`);
  } else if (have(k) < 1) toast(`Você não tem ${itemName(k).toLowerCase()}.`);
  else {
    const n = all ? Math.min(have(k), room) : 1;
    const d = row.choca ?? 1;
    take(k, n);
    for (let i = 0; i < n; i++) b.choc.push({ k, t: type, d, p: false, x: false });
    sfx.plant();
    chocVisual(b);
    const time = plural(d, 'dia', 'dias');
    toast(
      `${plural(n, 'ovo', 'ovos')} na chocadeira: ${time}. Ficam trancados até o fim; nem todos chocam.`,
    );
  }
};

/** Identifies an egg in a request by its kind and state: its index may have changed before the host handles it. */
const meaning = ({ k, p, x }: HatchSlot) => `${k}:${p ? 'p' : x ? 'x' : ''}`;

/** Takes a chick out of a hatchery, or removes a failed egg. */
export function chocTira(id: number, n: number): boolean {
  const slot = chocOf(id)?.choc?.[n];
  return !!slot && criaAsk('tira', { id, n, k: meaning(slot) });
}

CRIA_OPS.tira = ({ id, n, k }) => {
  const b = chocOf(id);
  const slots = b?.choc ?? [];
  const slot =
    !k || (slots[n] && meaning(slots[n]) === k) ? slots[n] : slots.find((s) => meaning(s) === k);
  if (!b || !slot) return;
  if (locked(slot)) {
    toast(`Ainda chocando: ${falta(chocFalta(slot))} para saber se nasce.`);
    return;
  }
  if (slot.p && !moveIn(slot.t)) return;
  slots.splice(slots.indexOf(slot), 1);
  if (slot.p) sfx.pickup();
  else sfx.plant();
  chocVisual(b);
};

/** Moves a chick into a house. False if there is no room: it stays in the hatchery. */
function moveIn(type: string): boolean {
  const row = CRIA[type];
  const chick = criaChega(type, eitherSex(), row?.cresce);
  const [home] = criaLares(type);
  const who = row?.bb.toLowerCase() ?? '';
  const house = (BUILDS[criaCasa(type)]?.name ?? '').toLowerCase();
  if (chick) {
    const b = buildingOf(chick.home);
    toast(`${upFirst(the(criaNome(chick)))} foi para ${the(b ? criaLarNome(b) : house)}.`);
  } else if (home) {
    toast(
      `Sem lugar: ${house} chei${oA(house)} (máximo ${criaTeto(home)} bichos). ${upFirst(the(who))} espera aqui.`,
    );
  } else toast(`Você precisa de ${um(house)} ${house} para ${the(who)} morar.`);
  return !!chick;
}

/** Updates all hatcheries at dawn. Returns the messages for the player. */
export function chocDawn(): string[] {
  return buildings.flatMap((b) => {
    const due = (b.choc ?? []).filter((slot) => locked(slot) && --slot.d <= 0);
    if (!due.length) return [];
    for (const slot of due) {
      slot.p = chance.next() < CHOC_CHANCE;
      slot.x = !slot.p;
    }
    chocVisual(b);
    const born = due.filter((slot) => slot.p).length;
    const lost = due.length - born;
    if (born) reward('chocados', 6, born);
    const news = born ? plural(born, 'filhote nasceu', 'filhotes nasceram') : 'nenhum ovo chocou';
    const rest = lost ? ` · ${plural(lost, 'ovo não chocou', 'ovos não chocaram')}` : '';
    return [`Chocadeira: ${news}${rest}. Passe lá para ver.`];
  });
}

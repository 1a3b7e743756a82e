import * as v from 'valibot';
import { game } from '../engine/core/game';
import { listSkippingInvalid } from '../engine/core/schemas';
import { section } from '../engine/core/section';
import { itemDefOf } from './items';
import { toast } from './page';
import { player } from './player';

declare module './items' {
  interface ItemDef {
    /** the buff that the player gets from eating the item, and its duration */
    buff?: readonly [id: BuffKey, seconds: number];
  }
}

/** Buffs that dishes can give: name and short description. */
export const BUFFS = {
  rapido: ['Energia', 'anda 25% mais rápido'],
  trabalho: ['Disposição', 'ferramentas 40% mais rápidas'],
  forca: ['Força', 'espada, machado e picareta mais fortes'],
  protecao: ['Proteção', 'golpes das assombrações machucam só a metade'],
  vida: ['Vida extra', '+30 de vida máxima'],
} as const;
export type BuffKey = keyof typeof BUFFS;

/** Maximum health without the buff "Vida extra". */
const BASE_HEALTH = 100;
/** How much the buff "Vida extra" adds to the maximum health. */
const EXTRA_HEALTH = 30;

/** Active buffs, oldest first, each with the seconds that are left and the dish that gave it. */
export const buffs = new Map<BuffKey, { timeLeft: number; dish: string }>();

export const buffOn = (id: BuffKey): boolean => buffs.has(id);

/** Returns name, description and duration of a dish's buff, or null if it has none. */
export function describeDishBuff(
  item: string,
): { name: string; effect: string; seconds: number } | null {
  const { buff } = itemDefOf(item) ?? {};
  if (!buff) return null;
  const [id, seconds] = buff;
  const [name, effect] = BUFFS[id];
  return { name, effect, seconds };
}

/** Updates the player's maximum health, and lowers the current health to it if necessary. */
function setMaxHp(): void {
  player.maxHp = BASE_HEALTH + (buffOn('vida') ? EXTRA_HEALTH : 0);
  player.hp = Math.min(player.hp, player.maxHp);
}

/** True if the player has eaten this dish within the last second, so that another would add nothing to its buff. */
export function isBuffNew(dish: string): boolean {
  const [id, seconds = 0] = itemDefOf(dish)?.buff ?? [];
  const activeBuff = id && buffs.get(id);
  return !!activeBuff && activeBuff.dish === dish && seconds - activeBuff.timeLeft < 1;
}

/** Starts the buff of a dish, or restarts its timer. */
export function giveBuff(dish: string): void {
  const buff = itemDefOf(dish)?.buff;
  if (!buff) return;
  const [id, seconds] = buff;
  const isNew = !buffOn(id);
  buffs.set(id, { timeLeft: seconds, dish });
  if (id !== 'vida' || !isNew) return;
  setMaxHp();
  player.hp = Math.min(player.maxHp, player.hp + EXTRA_HEALTH);
}

/** Ends all buffs. Returns true if there were any. */
export function clearBuffs(): boolean {
  const hadBuffs = buffs.size > 0;
  buffs.clear();
  setMaxHp();
  return hadBuffs;
}

/** Counts down the active buffs, except while a panel is open. */
export function updateBuffs(dt: number): void {
  if (game.state !== 'playing' || !buffs.size) return;
  let endedBuff: BuffKey | undefined;
  for (const [id, buff] of buffs) {
    buff.timeLeft -= dt;
    if (buff.timeLeft > 0) continue;
    buffs.delete(id);
    endedBuff = id;
  }
  if (!endedBuff) return;
  setMaxHp();
  toast(`Acabou o efeito: ${BUFFS[endedBuff][0].toLowerCase()}.`);
}

const buffKeySchema = v.picklist(Object.keys(BUFFS) as BuffKey[]);
const savedBuffSchema = v.tuple([v.pipe(v.number(), v.minValue(0), v.maxValue(3600)), v.string()]);

/** Saves the active buffs. For each buff: [seconds left, dish]. */
export const buffsSection = section({
  read: v.pipe(
    v.record(v.string(), v.unknown()),
    v.transform((saved): unknown[] => Object.entries(saved)),
    listSkippingInvalid(v.tuple([buffKeySchema, savedBuffSchema])),
  ),
  write: () =>
    Object.fromEntries(
      [...buffs].map(([id, { timeLeft, dish }]) => [id, [Math.ceil(timeLeft), dish]]),
    ),
  load: (saved = []) => {
    buffs.clear();
    for (const [id, [seconds, dish]] of saved)
      if (seconds > 0) buffs.set(id, { timeLeft: seconds, dish });
    setMaxHp();
  },
  own: true, // players keep it on other players' farms
});

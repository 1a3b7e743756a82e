import * as v from 'valibot';
import { game } from '../engine/core/game';
import { lenientList } from '../engine/core/outside';
import { section } from '../engine/core/section';
import { itemOf } from './items';
import { toast } from './page';
import { player } from './player';

declare module './items' {
  interface ItemDef {
    /** buff that eating one gives, and its duration */
    buff?: readonly [id: BuffKey, seconds: number];
  }
}

/** Effects that dishes can have: name and short description. */
export const BUFFS = {
  rapido: ['Energia', 'anda 25% mais rápido'],
  trabalho: ['Disposição', 'ferramentas 40% mais rápidas'],
  forca: ['Força', 'espada, machado e picareta mais fortes'],
  protecao: ['Proteção', 'golpes das assombrações machucam só a metade'],
  vida: ['Vida extra', '+30 de vida máxima'],
} as const;
export type BuffKey = keyof typeof BUFFS;

/** Maximum health without "Vida extra". */
const BASE_HEALTH = 100;
/** Maximum health that "Vida extra" adds. */
const EXTRA_HEALTH = 30;

/** Active buffs, oldest first: seconds left, and the dish that gave them. */
export const buffs = new Map<BuffKey, { t: number; dish: string }>();

export const buffOn = (id: BuffKey): boolean => buffs.has(id);

/** Returns name, description and duration of a dish's buff, or null if it has none. */
export function dishBuff(item: string): { name: string; does: string; seconds: number } | null {
  const { buff } = itemOf(item) ?? {};
  if (!buff) return null;
  const [id, seconds] = buff;
  const [name, does] = BUFFS[id];
  return { name, does, seconds };
}

/** Updates the player's maximum health, and cuts health above it. */
function setMaxHp(): void {
  player.maxHp = BASE_HEALTH + (buffOn('vida') ? EXTRA_HEALTH : 0);
  player.hp = Math.min(player.hp, player.maxHp);
}

/** Starts the buff of a dish, or restarts its timer. */
export function giveBuff(dish: string): void {
  const buff = itemOf(dish)?.buff;
  if (!buff) return;
  const [id, t] = buff;
  const isNew = !buffOn(id);
  buffs.set(id, { t, dish });
  if (id !== 'vida' || !isNew) return;
  setMaxHp();
  player.hp = Math.min(player.maxHp, player.hp + EXTRA_HEALTH);
}

/** Ends all buffs. Returns true if there were any. */
export function clearBuffs(): boolean {
  const some = buffs.size > 0;
  buffs.clear();
  setMaxHp();
  return some;
}

/** Counts down the active buffs. Their time stops while a panel is open. */
export function updateBuffs(dt: number): void {
  if (game.state !== 'playing' || !buffs.size) return;
  let ended: BuffKey | undefined;
  for (const [id, buff] of buffs) {
    buff.t -= dt;
    if (buff.t > 0) continue;
    buffs.delete(id);
    ended = id;
  }
  if (!ended) return;
  setMaxHp();
  toast(`Acabou o efeito: ${BUFFS[ended][0].toLowerCase()}.`);
}

const buffKeySchema = v.picklist(Object.keys(BUFFS) as BuffKey[]);
const left = v.tuple([v.pipe(v.number(), v.minValue(0), v.maxValue(3600)), v.string()]);

/** Saved by buff: [seconds left, dish]. */
export const buffsSection = section({
  read: v.pipe(
    v.record(v.string(), v.unknown()),
    v.transform((saved): unknown[] => Object.entries(saved)),
    lenientList(v.tuple([buffKeySchema, left])),
  ),
  write: () =>
    Object.fromEntries([...buffs].map(([id, { t, dish }]) => [id, [Math.ceil(t), dish]])),
  load: (saved = []) => {
    buffs.clear();
    for (const [id, [t, dish]] of saved) if (t > 0) buffs.set(id, { t, dish });
    setMaxHp();
  },
  own: true,
});

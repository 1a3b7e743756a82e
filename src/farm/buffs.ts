import * as v from 'valibot';
import { game } from '../engine/core/game';
import { rows } from '../engine/core/outside';
import { section } from '../engine/core/section';
import { itemOf } from './items';
import { toast } from './page';
import { player } from './player';

declare module './items' {
  interface ItemDef {
    /** the effect that eating one gives, and its seconds */
    buff?: readonly [id: BuffKey, seconds: number];
  }
}

/** What a dish can do, with its name and what it changes in a few words. */
export const BUFFS = {
  rapido: ['Energia', 'anda 25% mais rápido'],
  trabalho: ['Disposição', 'ferramentas 40% mais rápidas'],
  forca: ['Força', 'espada, machado e picareta mais fortes'],
  protecao: ['Proteção', 'golpes das assombrações machucam só a metade'],
  vida: ['Vida extra', '+30 de vida máxima'],
} as const;
export type BuffKey = keyof typeof BUFFS;

/** Most health without and with "Vida extra". */
const HEALTH = 100;
const EXTRA = 30;

/** The effects that run, in the order in which they began: seconds left, and the dish that gave it. */
export const buffs = new Map<BuffKey, { t: number; dish: string }>();

export const buffOn = (id: BuffKey): boolean => buffs.has(id);

/** The effect that eating an item gives, as one tells it; none without one. */
export function dishBuff(k: string): { name: string; does: string; seconds: number } | null {
  const { buff } = itemOf(k) ?? {};
  if (!buff) return null;
  const [id, seconds] = buff;
  const [name, does] = BUFFS[id];
  return { name, does, seconds };
}

/** The most health that he can have now; what is beyond it is gone. */
function setMaxHp(): void {
  player.maxHp = HEALTH + (buffOn('vida') ? EXTRA : 0);
  player.hp = Math.min(player.hp, player.maxHp);
}

/** Begins the effect of a dish, or gives it its full time again. */
export function giveBuff(dish: string): void {
  const buff = itemOf(dish)?.buff;
  if (!buff) return;
  const [id, t] = buff;
  const isNew = !buffOn(id);
  buffs.set(id, { t, dish });
  if (id !== 'vida' || !isNew) return;
  setMaxHp();
  player.hp = Math.min(player.maxHp, player.hp + EXTRA);
}

/** Ends all effects; true when there was one. */
export function clearBuffs(): boolean {
  const some = buffs.size > 0;
  buffs.clear();
  setMaxHp();
  return some;
}

/** The time of effects passes only while somebody plays. */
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

const known = v.picklist(Object.keys(BUFFS) as BuffKey[]);
const left = v.tuple([v.pipe(v.number(), v.minValue(0), v.maxValue(3600)), v.string()]);

/** By effect: [seconds left, dish] */
export const buffsSection = section({
  read: v.pipe(
    v.record(v.string(), v.unknown()),
    v.transform((saved): unknown[] => Object.entries(saved)),
    rows(v.tuple([known, left])),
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

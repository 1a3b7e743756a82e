import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { ico } from '../../engine/icons/icons';
import { toast } from '../../farm/page';
import { api, wordsOf } from '../../online/account/api';
import { secondPress } from '../../shell/second-press';
import type { Person } from '../wire';
import { nov } from './news';

/** Called when something about a person has changed: lists that show them merge `_news` and draw themselves again. */
export const mwAtualiza = hook((_id: number, _news: Partial<Person>): void => {});

/** Ids of people for whom a request is running. */
const busy = new Set<number>();
/** Remembers which button waits for its second press. */
const second = secondPress();

async function ask(method: 'POST' | 'DELETE', { id }: Person) {
  busy.add(id);
  mwAtualiza(id, {});
  const answer = await api(method, `/amigos/${id}`);
  busy.delete(id);
  if (!answer.ok) toast(wordsOf(answer));
  return answer;
}

const fewer = () => {
  nov.pedidos = Math.max(0, nov.pedidos - 1);
};

/** Sends a friend request, or accepts one; `both` is the text shown when they have become friends. */
export async function mwAmizade(
  p: Person,
  both = `Agora você e ${p.nick} são amigos!`,
): Promise<void> {
  const { ok, data } = await ask('POST', p);
  if (ok && data.amigo === 'sim') {
    fewer();
    toast(both);
  } else if (ok) toast(`Pedido de amizade enviado para ${p.nick}.`);
  mwAtualiza(p.id, ok ? { amigo: data.amigo === 'sim' ? 'sim' : 'pedi' } : {});
}

/**
 * Refuses a friend request, cancels a sent one, or ends a friendship. With `sure` it needs a second press. True when it
 * is done.
 */
export async function mwDesfaz(p: Person, sure: boolean): Promise<boolean> {
  if (sure && !second.press(() => mwAtualiza(p.id, {}), p.id)) return false;
  const { ok } = await ask('DELETE', p);
  if (ok && p.amigo === 'pediu') fewer();
  mwAtualiza(p.id, ok ? { amigo: null } : {});
  return ok;
}

export const isBusy = ({ id }: Person) => busy.has(id);
/** The button's label: a question while it waits for the second press. */
export const orSure = ({ id }: Person, words: string) => (second.asks(id) ? 'Certeza?' : words);

const WORDS = { pedi: 'Pedido enviado', pediu: 'Aceitar amizade', none: 'Pedir amizade' };

/** Label of the button for a friend request. */
export const friendWords = ({ amigo }: Person) =>
  WORDS[amigo === 'sim' ? 'none' : (amigo ?? 'none')];

/** Button that sends or accepts a friend request; nothing for friends and the player's own entry. */
export function mwBtAmigo(p: Person) {
  if (p.amigo === 'sim' || p.eu) return nothing;
  const words = friendWords(p);
  return html`
    <button class="btn ${p.amigo === 'pediu' ? '' : 'sun'}" title=${words}
      ?disabled=${p.amigo === 'pedi' || isBusy(p)} @click=${() => mwAmizade(p)}>
      ${ico('amigo', 's')}<span>${words}</span>
    </button>
  `;
}

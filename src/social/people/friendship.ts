import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { ico } from '../../engine/icons/icons';
import { toast } from '../../farm/page';
import { api, wordsOf } from '../../online/account/api';
import { secondPress } from '../../shell/second-press';
import type { Person } from '../wire';
import { nov } from './news';

/** Something about somebody has changed: whoever shows him lays it over what he knows, and draws anew. */
export const mwAtualiza = hook((_id: number, _news: Partial<Person>): void => {});

/** Whose buttons wait for the server, and whose for a second press. */
const busy = new Set<number>();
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

/** Asks somebody to be a friend, or says yes to him; `both` is said when they are friends now. */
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
 * Says no to somebody, takes one's own request back, or ends a friendship. True when it is done:
 * with `sure` only the second press does it.
 */
export async function mwDesfaz(p: Person, sure: boolean): Promise<boolean> {
  if (sure && !second.press(() => mwAtualiza(p.id, {}), p.id)) return false;
  const { ok } = await ask('DELETE', p);
  if (ok && p.amigo === 'pediu') fewer();
  mwAtualiza(p.id, ok ? { amigo: null } : {});
  return ok;
}

export const isBusy = ({ id }: Person) => busy.has(id);
/** What his button says until its second press. */
export const orSure = ({ id }: Person, words: string) => (second.asks(id) ? 'Certeza?' : words);

const WORDS = { pedi: 'Pedido enviado', pediu: 'Aceitar amizade', none: 'Pedir amizade' };

/** What can be done about being the friend of somebody who is none. */
export const friendWords = ({ amigo }: Person) =>
  WORDS[amigo === 'sim' ? 'none' : (amigo ?? 'none')];

/** Does that; nothing when he is one. */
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

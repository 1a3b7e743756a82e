import { hook } from '../../../engine/core/hook';
import { between } from '../../../engine/core/random';
import { set } from '../../../engine/core/set';
import { banner } from '../../../engine/effects/banner';
import { reward } from '../../../farm/money';
import { farmText } from '../../../farm/news';
import { addPuff } from '../../../farm/smoke';
import { CAO, type Cao, caes, caoArt, caoEle, caoFase, caoTira } from './dogs';
import { caoLatido } from './voice';

declare module '../../../farm/money' {
  interface Counters {
    caesPerdidos: number;
  }
}

/** Seconds that a fallen dog has when nobody can help him. */
const ALONE = 3;

/** Help for a fallen dog can be offered on this device. */
export const caoAnuncioOk = hook((): boolean => false);

/** Offers help; `prize` is what it brings. False when the offer can't be shown now. */
export const caoOferta = hook((_c: Cao, _prize: () => void): boolean => false);

/** "ferido", "ferida" */
export const ferido = (c: Cao) => `ferid${caoArt(c)}`;

/** His strength is at an end. */
export function caoCai(c: Cao): void {
  const help = caoAnuncioOk();
  set(c, { hp: 0, down: true, downT: help ? CAO.caido : ALONE, alvo: null, nav: null });
  tellFall(c, help);
  if (help && !caoOferta(c, () => standUp(c))) c.downT = ALONE;
}

export const tellFall = (c: Cao, help = false) =>
  banner(
    `${c.nome} caiu ${ferido(c)}!`,
    help ? 'Veja o anúncio para salvar' : 'As assombrações foram fortes demais',
  );

function standUp(c: Cao) {
  if (!caes.includes(c)) return;
  set(c, { down: false, hp: caoFase(c).vida });
  farmText(c.pos, 1.3, `${c.nome} levantou!`, 'gold');
  caoLatido(c);
}

/** Nobody came in time. */
export const caoMorre = hook((c: Cao): void => {
  tellEnd(c);
  caoTira(c);
  reward('caesPerdidos', 0);
});

export function tellEnd(c: Cao): void {
  const aside = () => between(-0.3, 0.3);
  for (let k = 0; k < 6; k++) addPuff(c.pos.x + aside(), 0.3 + 0.1 * k, c.pos.z + aside(), 1);
  const who = caoEle(c) === 'ela' ? 'Ela' : 'Ele';
  banner(
    `${c.nome} se foi`,
    `${who} protegeu a fazenda até o fim. Dá para comprar outro filhote no mercado`,
  );
}

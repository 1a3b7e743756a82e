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

/** Seconds until a wounded dog dies if the player can't be offered to save it. */
const ALONE = 3;

/** True if this device can offer to save a wounded dog. Upper layers answer this. */
export const caoAnuncioOk = hook((): boolean => false);

/** Offers the player to save a wounded dog; `prize` saves it. Returns false if the offer can't be shown now. */
export const caoOferta = hook((_c: Cao, _prize: () => void): boolean => false);

/** Returns "ferido" or "ferida", according to the dog's gender. */
export const ferido = (c: Cao) => `ferid${caoArt(c)}`;

/** Called when a dog has no health left. */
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

/** Removes a dog that wasn't saved in time. */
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

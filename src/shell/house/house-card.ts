import { count, falta, upFirst } from '../../engine/core/texts';
import { house, houseL, nextHouse } from '../../farm/house';
import { reformaSite, startReforma } from '../../farm/interior/renovation';
import { closePanels } from '../../farm/page';
import { type BuildCard, houseCard } from '../building/cards';
import { costChips, needChips } from '../building/costs';
import { forHands } from '../words';
import { houseGains, reformaWants } from './levels';

/** Starts the renovation. If that worked, closes all panels. */
export function beginReforma(): void {
  const before = reformaSite();
  if (startReforma({}) || reformaSite() !== before) closePanels();
}

/** The card of the renovation in the build panel. */
houseCard.answer((): BuildCard => {
  const next = nextHouse();
  if (!next) {
    return {
      look: 'off',
      icon: `b_casa${house.lvl}`,
      tag: `Nv ${house.lvl}`,
      gold: true,
      name: houseL().name,
      desc: 'Casa no nível máximo',
      state: 'Nível máximo',
      says: 'ok',
    };
  }
  const wants = reformaWants();
  const site = reformaSite();
  const { cost = {}, coins } = next;
  const locked = wants !== null && 'level' in wants;
  return {
    look: locked ? 'lock' : wants || site ? undefined : 'ready',
    icon: `b_casa${house.lvl + 1}`,
    tag: `Nv ${house.lvl}→${house.lvl + 1}`,
    gold: locked,
    name: `Reformar: ${next.name}`,
    desc: houseGains(house.lvl + 1).join(' · '),
    costs: site ? needChips(cost, site.got) : costChips(cost, coins), // no required level: the button shows it
    ...offer(wants),
  };
});

function offer(wants: ReturnType<typeof reformaWants>): Pick<BuildCard, 'state' | 'says' | 'btn'> {
  const btn = { label: 'Começar reforma', press: beginReforma, disabled: true, reforma: true };
  const site = reformaSite();
  if (site) {
    const state =
      site.buildT === undefined ? forHands('Toque na casa para entregar') : 'Construindo a casa…';
    return { state, says: 'ok', btn: { ...btn, label: 'Em andamento' } };
  }
  if (!wants) {
    return { state: 'Moedas agora, material depois', says: 'ok', btn: { ...btn, disabled: false } };
  }
  if ('coins' in wants)
    return { state: upFirst(falta(count(wants.coins, 'moeda'))), says: 'miss', btn };
  const label = `Nv ${wants.level}`;
  return { state: `Libera no nível ${wants.level}`, says: 'miss', btn: { ...btn, label } };
}

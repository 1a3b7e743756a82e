import { capitalize, count, falta } from '../../engine/core/texts';
import { house, houseL, nextHouseLevel } from '../../farm/house';
import { reformaSite, startReforma } from '../../farm/interior/renovation';
import { closePanels } from '../../farm/page';
import { type BuildCard, houseCard } from '../building/cards';
import { costChips, needChips } from '../building/costs';
import { textForControls } from '../words';
import { houseGains, missingForReforma } from './levels';

/** Starts the renovation. If that worked, closes all panels. */
export function beginReforma(): void {
  const before = reformaSite();
  if (startReforma({}) || reformaSite() !== before) closePanels();
}

/** The card of the renovation in the build panel. */
houseCard.answer((): BuildCard => {
  const next = nextHouseLevel();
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
  const missing = missingForReforma();
  const site = reformaSite();
  const { cost = {}, coins } = next;
  const locked = missing !== null && 'level' in missing;
  return {
    look: locked ? 'lock' : missing || site ? undefined : 'ready',
    icon: `b_casa${house.lvl + 1}`,
    tag: `Nv ${house.lvl}→${house.lvl + 1}`,
    gold: locked,
    name: `Reformar: ${next.name}`,
    desc: houseGains(house.lvl + 1).join(' · '),
    costs: site ? needChips(cost, site.got) : costChips(cost, coins), // no required level: the button shows it
    ...offer(missing),
  };
});

function offer(
  missing: ReturnType<typeof missingForReforma>,
): Pick<BuildCard, 'state' | 'says' | 'btn'> {
  const btn = { label: 'Começar reforma', press: beginReforma, disabled: true, reforma: true };
  const site = reformaSite();
  if (site) {
    const state =
      site.buildT === undefined
        ? textForControls('Toque na casa para entregar')
        : 'Construindo a casa…';
    return { state, says: 'ok', btn: { ...btn, label: 'Em andamento' } };
  }
  if (!missing) {
    return { state: 'Moedas agora, material depois', says: 'ok', btn: { ...btn, disabled: false } };
  }
  if ('coins' in missing)
    return { state: capitalize(falta(count(missing.coins, 'moeda'))), says: 'miss', btn };
  const label = `Nv ${missing.level}`;
  return { state: `Libera no nível ${missing.level}`, says: 'miss', btn: { ...btn, label } };
}

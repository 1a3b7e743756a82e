import { capitalize, count, falta } from '../../engine/core/texts';
import { house, houseL, nextHouseLevel } from '../../farm/house';
import { reformaSite, startReforma } from '../../farm/interior/renovation';
import { closePanels } from '../../farm/page';
import { type BuildCard, houseCard } from '../building/cards';
import { costChips, needChips } from '../building/costs';
import { textForControls } from '../words';
import { houseGains, missingForRenovation } from './levels';

/**
 * Starts the renovation of the house and closes the panels. They stay open if it can't start; a guest's device closes
 * them without waiting for the host.
 */
export function beginRenovation(): void {
  const siteBefore = reformaSite();
  if (startReforma({}) || reformaSite() !== siteBefore) closePanels();
}

/** Returns the card in the build panel that starts the renovation of the house. */
houseCard.answer((): BuildCard => {
  const nextLevel = nextHouseLevel();
  if (!nextLevel) {
    return {
      look: 'off',
      icon: `b_casa${house.lvl}`,
      tag: `Nv ${house.lvl}`,
      isTagGolden: true,
      name: houseL().name,
      description: 'Casa no nível máximo',
      statusText: 'Nível máximo',
      status: 'ok',
    };
  }
  const missing = missingForRenovation();
  const site = reformaSite();
  const { cost = {}, coins } = nextLevel;
  const isLocked = missing !== null && 'level' in missing;
  return {
    look: isLocked ? 'lock' : missing || site ? undefined : 'ready',
    icon: `b_casa${house.lvl + 1}`,
    tag: `Nv ${house.lvl}→${house.lvl + 1}`,
    isTagGolden: isLocked,
    name: `Reformar: ${nextLevel.name}`,
    description: houseGains(house.lvl + 1).join(' · '),
    // without the required level, which the button shows
    costs: site ? needChips(cost, site.delivered) : costChips(cost, coins),
    ...buttonAndStatus(missing),
  };
});

function buttonAndStatus(
  missing: ReturnType<typeof missingForRenovation>,
): Pick<BuildCard, 'statusText' | 'status' | 'button'> {
  const button = {
    label: 'Começar reforma',
    press: beginRenovation,
    disabled: true,
    startsRenovation: true,
  };
  const site = reformaSite();
  if (site) {
    const statusText =
      site.secondsBuilt === undefined
        ? textForControls('Toque na casa para entregar')
        : 'Construindo a casa…';
    return { statusText, status: 'ok', button: { ...button, label: 'Em andamento' } };
  }
  if (!missing) {
    return {
      statusText: 'Moedas agora, material depois',
      status: 'ok',
      button: { ...button, disabled: false },
    };
  }
  if ('coins' in missing)
    return { statusText: capitalize(falta(count(missing.coins, 'moeda'))), status: 'miss', button };
  const label = `Nv ${missing.level}`;
  return {
    statusText: `Libera no nível ${missing.level}`,
    status: 'miss',
    button: { ...button, label },
  };
}

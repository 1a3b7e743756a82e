import { capitalize, countWithName, falta } from '../../engine/core/texts';
import { house, houseL, nextHouseLevel } from '../../farm/house';
import { reformaSite, startReforma } from '../../farm/interior/renovation';
import { closePanels } from '../../farm/page';
import { type BuildCard, houseCard } from '../building/cards';
import { costChips, costProgressChips } from '../building/costs';
import { adaptTextToControls } from '../words';
import { houseGains, missingForRenovation } from './levels';

/**
 * Starts the renovation of the house, and closes the panels if that succeeds. A guest's device closes them at once,
 * without waiting for the host's answer.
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
      tagText: `Nv ${house.lvl}`,
      isTagGolden: true,
      name: houseL().name,
      description: 'Casa no nível máximo',
      statusText: 'Nível máximo',
      status: 'ok',
    };
  }
  const missingRequirement = missingForRenovation();
  const site = reformaSite();
  const { cost = {}, coins } = nextLevel;
  const isLocked = missingRequirement !== null && 'level' in missingRequirement;
  return {
    look: isLocked ? 'lock' : missingRequirement || site ? undefined : 'ready',
    icon: `b_casa${house.lvl + 1}`,
    tagText: `Nv ${house.lvl}→${house.lvl + 1}`,
    isTagGolden: isLocked,
    name: `Reformar: ${nextLevel.name}`,
    description: houseGains(house.lvl + 1).join(' · '),
    // without the required level, which the button shows
    costs: site ? costProgressChips(cost, site.delivered) : costChips(cost, coins),
    ...renovationButtonAndStatus(missingRequirement),
  };
});

function renovationButtonAndStatus(
  missingRequirement: ReturnType<typeof missingForRenovation>,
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
      site.workedTime === undefined
        ? adaptTextToControls('Toque na casa para entregar')
        : 'Construindo a casa…';
    return { statusText, status: 'ok', button: { ...button, label: 'Em andamento' } };
  }
  if (!missingRequirement) {
    return {
      statusText: 'Moedas agora, material depois',
      status: 'ok',
      button: { ...button, disabled: false },
    };
  }
  if ('coins' in missingRequirement)
    return {
      statusText: capitalize(falta(countWithName(missingRequirement.coins, 'moeda'))),
      status: 'miss',
      button,
    };
  const label = `Nv ${missingRequirement.level}`;
  return {
    statusText: `Libera no nível ${missingRequirement.level}`,
    status: 'miss',
    button: { ...button, label },
  };
}

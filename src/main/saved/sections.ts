import { SAVED_SECTIONS, type Section } from '../../engine/core/section';
import { ownedSection } from '../../engine/world/fence';
import { houseSection, wellSection } from '../../engine/world/house-and-well';
import { animalsSection, waitingAnimalsSection } from '../../farm/animals/homes';
import {
  feedSection,
  invSection,
  seedsSection,
  swordSection,
  waterSection,
  woodSection,
} from '../../farm/bag';
import { bedLimitSection, tilesSection } from '../../farm/beds';
import { buffsSection } from '../../farm/buffs';
import { buildingsSection, nextIdSection } from '../../farm/building/building';
import { buildingFieldSections } from '../../farm/building/building-fields';
import { pathsSection } from '../../farm/building/path';
import { sitesSection } from '../../farm/building/sites';
import { stashSection } from '../../farm/building/stash';
import { worksSection } from '../../farm/building/works';
import { timeSection } from '../../farm/clock';
import { nightSection } from '../../farm/haunts/spawning';
import { houseLvlSection } from '../../farm/house';
import { stoveSection } from '../../farm/interior/stove';
import { coinsSection } from '../../farm/money';
import { healthSection } from '../../farm/player';
import { daySection } from '../../farm/seasons';
import { wellLvlSection } from '../../farm/well';
import { rocksSection, treesSection } from '../../farm/woods';
import { kitchenFoodSection } from '../../farm/workers/kitchen';
import { workersSection } from '../../farm/workers/worker';
import { chestSection } from '../../online/together/chest';
import { cashSection } from '../../online/together/ledger';
import { missionSection } from '../../online/together/mission';
import { rodSection } from '../../production/fishing/rod';
import { marketSection } from '../../production/market/orders';
import { weatherSection } from '../../production/rain/showers';
import { tutSection } from '../../production/tutorial/course';
import { bagOrderSection } from '../../shell/backpack/slots';
import { heldToolSection, hotbarSection } from '../../shell/hotbar';
import { positionSection } from '../../shell/position';
import { profileSection } from '../../shell/profile/profile';

type SavedField = readonly [field: string, section: Section];

/**
 * The fields of the saved game, in the order in which they are loaded; they are cleared in reverse order. For entries
 * that are only a name, an upper layer defines the section in `SAVED_SECTIONS`.
 */
export const SECTION_ORDER: readonly (string | SavedField | (() => readonly SavedField[]))[] = [
  ['day', daySection],
  ['t', timeSection],
  ['noite', nightSection],
  ['coins', coinsSection],
  ['profile', profileSection],
  ['wellLvl', wellLvlSection],
  ['water', waterSection],
  ['wood', woodSection],
  ['inv', invSection],
  ['seeds', seedsSection],
  ['racao', feedSection],
  ['swordLvl', swordSection],
  'toolLvl',
  'toolDur',
  ['bag', bagOrderSection],
  ['rocks', rocksSection],
  ['owned', ownedSection],
  'cerca', // the fence's damage: after `owned`, which builds the fence, and before the pens are built
  ['houseLvl', houseLvlSection],
  ['house', houseSection],
  ['well', wellSection],
  ['trees', treesSection],
  ['tiles', tilesSection],
  ['plots', bedLimitSection],
  ['nextId', nextIdSection],
  ['paths', pathsSection],
  ['stash', stashSection],
  ['buildings', buildingsSection],
  buildingFieldSections, // a field for each kind of building that stores something, such as fruit, orders or arrows
  ['sites', sitesSection],
  ['works', worksSection],
  ['animals', animalsSection],
  'cria', // the animals' sexes and ages, before any of them moves in or gives goods
  ['waiting', waitingAnimalsSection],
  'caes',
  'saci',
  'mula',
  ['stove', stoveSection],
  ['kitchenFood', kitchenFoodSection],
  ['workers', workersSection],
  'vigias',
  ['buffs', buffsSection],
  ['hp', healthSection],
  ['ppos', positionSection],
  ['hotbar', hotbarSection],
  ['held', heldToolSection],
  ['weather', weatherSection],
  ['hasRod', rodSection],
  ['market', marketSection],
  'ores',
  'viz',
  'porto',
  'missao',
  'vale',
  'vila',
  'festa',
  'caderno',
  ['cashLog', cashSection],
  ['chest', chestSection],
  ['coopMission', missionSection],
  ['tut', tutSection], // last, because lessons check what is on the farm
];

/** Returns all fields whose sections are defined by now, with these sections. */
export const sections = () =>
  SECTION_ORDER.flatMap((entry): readonly SavedField[] => {
    if (typeof entry === 'function') return entry();
    if (typeof entry !== 'string') return [entry];
    const section = SAVED_SECTIONS[entry];
    return section ? [[entry, section]] : [];
  });

import type { Section } from '../../engine/core/section';
import { ownedSection } from '../../engine/world/fence';
import { houseSection, wellSection } from '../../engine/world/moving';
import { animalsSection, waitingSection } from '../../farm/animals/homes';
import {
  feedSection,
  invSection,
  seedsSection,
  swordSection,
  waterSection,
  woodSection,
} from '../../farm/bag';
import { plotsSection, tilesSection } from '../../farm/beds';
import { buffsSection } from '../../farm/buffs';
import { buildingsSection, nextIdSection } from '../../farm/build/building';
import { pathsSection } from '../../farm/build/path';
import { sitesSection } from '../../farm/build/sites';
import { stashSection } from '../../farm/build/stash';
import { worksSection } from '../../farm/build/works';
import { timeSection } from '../../farm/clock';
import { stoveSection } from '../../farm/home/stove';
import { houseLvlSection } from '../../farm/house';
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
import { hivesSection } from '../../production/bees/hives';
import { rodSection } from '../../production/fishing/rod';
import { marketSection } from '../../production/market/orders';
import { pomarSection } from '../../production/orchard/trees';
import { weatherSection } from '../../production/rain/showers';
import { stationsSection } from '../../production/stations/station';
import { bagOrderSection } from '../../shell/backpack/order';
import { hotbarSection } from '../../shell/hotbar';
import { positionSection } from '../../shell/position';
import { profileSection } from '../../shell/profile/profile';

/** The saved game by its fields, in the order of loading; they are cleared in the opposite order. */
export const SECTIONS: readonly (readonly [field: string, section: Section])[] = [
  ['day', daySection],
  ['t', timeSection],
  ['coins', coinsSection],
  ['profile', profileSection],
  ['wellLvl', wellLvlSection],
  ['water', waterSection],
  ['wood', woodSection],
  ['inv', invSection],
  ['seeds', seedsSection],
  ['racao', feedSection],
  ['swordLvl', swordSection],
  ['bag', bagOrderSection],
  ['rocks', rocksSection],
  ['owned', ownedSection],
  ['houseLvl', houseLvlSection],
  ['house', houseSection],
  ['well', wellSection],
  ['trees', treesSection],
  ['tiles', tilesSection],
  ['plots', plotsSection],
  ['nextId', nextIdSection],
  ['paths', pathsSection],
  ['stash', stashSection],
  ['buildings', buildingsSection],
  ['pomar', pomarSection],
  ['colmeias', hivesSection],
  ['estacoes', stationsSection],
  ['sites', sitesSection],
  ['works', worksSection],
  ['animals', animalsSection],
  ['waiting', waitingSection],
  ['stove', stoveSection],
  ['kitchenFood', kitchenFoodSection],
  ['workers', workersSection],
  ['buffs', buffsSection],
  ['hp', healthSection],
  ['ppos', positionSection],
  ['hotbar', hotbarSection],
  ['weather', weatherSection],
  ['hasRod', rodSection],
  ['market', marketSection],
  ['cashLog', cashSection],
  ['chest', chestSection],
  ['coopMission', missionSection],
];

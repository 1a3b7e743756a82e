import { game } from '../../engine/core/game';
import { pointAbove } from '../../engine/core/points';
import { countWithName } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { buildWorkerHouse } from '../../engine/models/worker-house';
import { sfx } from '../../engine/sound/sfx';
import { buildObs } from '../../engine/world/colliders';
import { moveWell } from '../../engine/world/house-and-well';
import { WELL } from '../../engine/world/landmarks';
import { have, take } from '../bag';
import { type Building, findBuilding } from '../buildings';
import { deed } from '../deed';
import { goodsText, itemCountText } from '../items';
import { spend } from '../money';
import { showNewsBanner } from '../news';
import { toast } from '../page';
import { fillAllWateringCans, setWellLevel } from '../well';
import {
  HOUSE_UP,
  houseUpCost,
  houseUpLocked,
  houseUpLvl,
  houseUpOk,
} from '../workers/house-upgrades';
import { workHouse } from '../workers/worker';
import { removeColliders, setBuildingModel } from './building';
import { rectL2W } from './geometry';
import {
  findUpgradeTarget,
  startWork,
  updateWorkPosition,
  WORK_KINDS,
  wellPositionAndSize,
  workOn,
} from './works';

// --- upgrading the well, which gives a larger watering can ---

/** Price of upgrading the well: stones (`pedra`) and coins. */
export const WELL_UP = { pedra: 30, coins: 150 };

export const upgradeWell = deed('well', {}, () => {
  if (game.wellLevel > 1) return;
  const { pedra, coins } = WELL_UP;
  if (have('pedra') < pedra || game.coins < coins) {
    toast(`Precisa de ${itemCountText(pedra, 'pedra')} e ${countWithName(coins, 'moeda')}.`);
    return;
  }
  if (workOn('poco')) {
    toast('O poço já está em obra.');
    return;
  }
  take('pedra', pedra);
  spend(coins, 'melhorias', 'poço');
  startWork('poco', 0);
});

WORK_KINDS.poco = {
  plan: () => ({ ...wellPositionAndSize(), duration: 15, name: 'Poço' }),
  finish: () => {
    setWellLevel(2);
    fillAllWateringCans();
    burst(pointAbove(WELL, 1), 0xc9a46a, 20, 2.5, 3.5, 0.7);
    sfx.level();
    showNewsBanner('Poço melhorado', 'O regador agora leva 20 usos');
  },
};

moveWell.after(() => {
  const work = workOn('poco');
  if (work) updateWorkPosition(work);
});

// --- upgrading the workers' house, which gives room for one more worker ---

export const upgradeWorkerHouse = deed('wkup', {}, () => {
  const building = workHouse();
  const nextLevel = (building?.lvl ?? 0) + 1;
  const price = HOUSE_UP[nextLevel];
  if (!building || !price) return;
  if (houseUpLocked(nextLevel)) {
    toast(`A casa nível ${nextLevel} libera no nível ${houseUpLvl(nextLevel)}.`);
    return;
  }
  const materials = houseUpCost(price);
  if (!houseUpOk(price)) {
    toast(`Precisa de ${goodsText([...Object.entries(materials), ['moeda', price.coins ?? 0]])}.`);
    return;
  }
  if (workOn('trab', building.id)) {
    toast('A casa já está em obra.');
    return;
  }
  for (const [item, amount] of Object.entries(materials)) take(item, amount);
  spend(price.coins ?? 0, 'melhorias', 'casa dos trabalhadores');
  startWork('trab', building.id);
});

WORK_KINDS.trab = {
  plan: (buildingId) => {
    const upgradeTarget = findUpgradeTarget(buildingId);
    if (upgradeTarget?.building.type !== 'casa_trab') return null;
    // the two-storey house takes twice as long
    return {
      ...upgradeTarget,
      duration: upgradeTarget.building.lvl >= 3 ? 50 : 25,
      name: 'Casa dos trabalhadores',
    };
  },
  finish: ({ targetId: buildingId }) => {
    const building = findBuilding(buildingId);
    if (building) growWorkerHouse(building);
  },
};

function growWorkerHouse(building: Building) {
  building.lvl++;
  const { group, body: collider } = buildWorkerHouse(building.lvl);
  setBuildingModel(building, group);
  removeColliders(building);
  building.obs = [rectL2W(building, collider)];
  buildObs.push(...building.obs);
  burst(pointAbove(building, 1.5), 0xc9a46a, 20, 3, 4, 0.8);
  sfx.level();
  showNewsBanner(`Casa nível ${building.lvl}`, `Agora cabem ${building.lvl} trabalhadores`);
}

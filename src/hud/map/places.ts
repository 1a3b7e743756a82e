import type { Pos } from '../../engine/core/points';
import { LAND_NAMES } from '../../engine/world/land';
import { frontPt, HOUSE, MARKET, WELL } from '../../engine/world/landmarks';
import { POND } from '../../engine/world/pond';
import { findSpot, spots } from '../../engine/world/spots';
import { type Building, buildings } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { house } from '../../farm/house';
import { MINE } from '../../places/mine/entrance';
import { VIZ, vizL2W } from '../../places/neighbours/neighbours';
import { playerMissions } from '../../places/story/mission';
import { PORTA } from '../../places/story/old-door';
import { MURAL } from '../../production/market/board';

/** A place that the player can choose as the destination. */
export interface MapPlace extends Pos {
  name: string;
  icon: string;
  /** position of the place's pin, if that differs from the destination */
  pinPos?: Pos;
  /** true if the map of the whole world shows the place, too */
  isOnWorldMap?: boolean;
  /** true if the list beside the map has the place */
  isListed?: boolean;
}

const southOf = ({ x, z }: Pos, distance: number) => ({ x, z: z + distance });

/** Icon of a workers' house; the one for level 1 has no number. */
const workerHouseIcon = (level: number) => `b_casa_trab${level > 1 ? level : ''}`;

/** Icon of a building. Houses for animals show the animal, because they all look alike at this size. */
const buildingIcon = ({ type, lvl }: Building) =>
  type === 'casa_trab' ? workerHouseIcon(lvl) : (BUILDS[type]?.animalKind ?? `b_${type}`);

/** Returns all places for the map, including the farm's current buildings. */
export function mapPois(): MapPlace[] {
  const shownEverywhere = { isOnWorldMap: true, isListed: true };
  const pier = findSpot('pesca') ?? POND;
  const market = findSpot('barraca') ?? MARKET; // customers stand north of the stall
  return [
    {
      name: 'Casa',
      icon: `b_casa${Math.min(4, house.lvl)}`,
      ...frontPt(HOUSE.x, HOUSE.z, HOUSE.quarterTurns, 2.6),
      ...shownEverywhere,
    },
    { name: 'Poço', icon: 'poco', x: WELL.x, z: WELL.z, isListed: true },
    {
      name: 'Mercado',
      icon: 'moeda',
      x: market.x,
      z: market.z,
      pinPos: southOf(MARKET, 1.2),
      ...shownEverywhere,
    },
    { name: 'Mural de pedidos', icon: 'mural', ...southOf(MURAL, 0.8) },
    { name: 'Lago', icon: 'lambari', x: pier.x, z: pier.z, pinPos: POND, ...shownEverywhere },
    // on the map of the whole world, the mine's pin is farther north, so that it doesn't cover that of the fish stall
    {
      name: 'Mina',
      icon: 'ferro',
      ...southOf(MINE, 0.5),
      pinPos: southOf(MINE, -7),
      ...shownEverywhere,
    },
    ...(playerMissions.missao || playerMissions.missoesFeitas.length
      ? [{ name: 'Porta velha', icon: 'cogumelo', ...southOf(PORTA, 3), ...shownEverywhere }]
      : []),
    ...VIZ.map((neighbour) => ({
      name: neighbour.name,
      icon: neighbour.icon ?? workerHouseIcon(neighbour.roof ?? 1),
      ...vizL2W(neighbour, 0, 2.2),
      ...shownEverywhere,
    })),
    ...spots
      .filter(({ id }) => id.startsWith('terreno:'))
      .map(({ id, x, z }) => ({
        name: `${LAND_NAMES[id.slice(8)] ?? 'Terreno'} à venda`,
        icon: 'terreno',
        x,
        z,
      })),
    ...buildings
      .filter(({ type, fruitKind }) => fruitKind || (BUILDS[type]?.width ?? 0) >= 1.5)
      .map((building) => ({
        name: BUILDS[building.type]?.name ?? '',
        icon: buildingIcon(building),
        x: (building.door ?? building).x,
        z: (building.door ?? building).z,
      })),
  ];
}

import { game } from '../../engine/core/game';
import { seasonDay, seasonIdx } from '../../farm/seasons';
import { NATAL } from '../christmas/state';

/** Day of each season on which there is a fair. */
const FESTA_DAY = 4;

interface FairDef {
  name: string;
  /** items that the contest may ask for; the first one in season is chosen */
  items: readonly string[];
  /** how many of the item the contest asks for */
  requestedAmount: number;
  /** colours of the bunting */
  flagColours: readonly number[];
}

/** The fairs of the four seasons. */
const FESTAS: readonly [FairDef, FairDef, FairDef, FairDef] = [
  {
    name: 'Festa das Flores',
    items: ['morango', 'cenoura'],
    requestedAmount: 10,
    flagColours: [0xf7c623, 0xe58bb0, 0xffffff, 0x86dc5a, 0xd98aa8],
  },
  {
    name: 'Carnaval da Fazenda',
    items: ['girassol', 'tomate'],
    requestedAmount: 8,
    flagColours: [0xe5394a, 0xf7c623, 0x3d97e0, 0x8a5ab8, 0x55b532],
  },
  {
    name: 'Festa da Colheita',
    items: ['abobora', 'mandioca'],
    requestedAmount: 5,
    flagColours: [0xe8762b, 0xb5652e, 0xf2d04a, 0x6aa140, 0xc0473f],
  },
  {
    name: 'Festa Junina',
    items: ['pamonha'],
    requestedAmount: 2,
    flagColours: [0xe5394a, 0xf7c623, 0x3d97e0, 0x55b532, 0xffffff],
  },
];
export const JUNE_FAIR_COLOURS = FESTAS[3].flagColours;

/** True if that day has a fair. During Christmas there is none. */
export const isFesta = (day = game.day) =>
  seasonDay(day) === FESTA_DAY && !NATAL.isChristmas && !NATAL.hasDecorations;

/** Returns the fair of the current season, even on days without a fair. */
export const festaNow = () => FESTAS[seasonIdx()] ?? FESTAS[0];

import { html } from 'lit-html';
import { articleOf } from '../../engine/core/texts';
import type { Building } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { criaCap, criaOcupa } from '../places';

/**
 * Returns how many adults need a place in an overcrowded house, and how many places it has (`cap`); null if the house
 * isn't overcrowded.
 */
export function lotadoDe(building: Building): { adultCount: number; cap: number } | null {
  const placeCount = criaCap(building);
  const adultCount = BUILDS[building.type]?.animalKind ? criaOcupa(building) : 0;
  return placeCount > 0 && adultCount > placeCount ? { adultCount, cap: placeCount } : null;
}

/** Returns the word for "another" that fits a building's gender: "outro" (estábulo), "outra" (coelheira). */
export const lotOutro = ({ type }: Building) => `outr${articleOf(BUILDS[type]?.name ?? '')}`;

/** Warning sign for the labels that say that a house is overcrowded. */
export const warningSign = () => html`
  <svg class="lot-sign" viewBox="0 0 24 24" aria-hidden="true">
    <path d="M12 3.2 21.6 20a1 1 0 0 1-.9 1.4H3.3A1 1 0 0 1 2.4 20z" fill="#ffd84a" stroke="#4a2a12" stroke-width="1.8" stroke-linejoin="round" />
    <path d="M12 9.2v5.4M12 17.8v.4" stroke="#4a2a12" stroke-width="2.4" stroke-linecap="round" />
  </svg>
`;

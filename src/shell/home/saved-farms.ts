import { html } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { plural } from '../../engine/core/texts';
import { currentFarm, type FarmSummary, storedFarmAt, summaryOf } from '../save-file';

// The start screen's texts about saved farms, and the buttons that continue them.

/** Returns a summary of a farm, such as "Dia 12 · Nível 3 · 1.240 moedas". */
export function homeSaveLine({ day, coins, profile }: FarmSummary) {
  const level = profile?.lvl ? [`Nível ${profile.lvl}`] : [];
  return [`Dia ${day}`, ...level, plural(coins, 'moeda', 'moedas')].join(' · ');
}

/** True if the current farm is also saved on the server, as a signed-in player's is. Implemented in an upper layer. */
export const isFarmInCloud = hook((): boolean => false);

/** True if the signed-in account has no farm on this device, but may have one on the server. */
export const mayFarmBeOnlyInCloud = hook((): boolean => false);

/**
 * Returns the nickname of the current farm's owner. Empty if it's unknown, or if all farms on this device belong to the
 * signed-in player: the name needn't be shown then.
 */
export const currentFarmOwner = hook((): string => '');

/** The owner of a farm, as shown where several people play on one device. */
export interface FarmOwner {
  farmerName: string;
  /** the account's nickname; empty if the farm has no account or this device doesn't know the name */
  nickname: string;
  /** "com conta" or "sem conta" */
  accountText: string;
}

/**
 * Returns the farms that get a button each on the start screen: one for each person, if several people play on this
 * device and nobody is signed in. Otherwise empty. The order doesn't depend on who played last.
 */
export const farmsToChooseFrom = hook((): (FarmOwner & { key: string })[] => []);

function farmChoiceButtons(
  farms: ReturnType<typeof farmsToChooseFrom>,
  continueFarm: (key: string) => void,
) {
  const people = farms.map(({ key, nickname, farmerName, accountText }) => {
    const { day, profile } = summaryOf(storedFarmAt(key) ?? {});
    return {
      key,
      name: nickname || farmerName,
      accountText,
      day,
      level: `nível\u00a0${profile?.lvl ?? 1}`,
    };
  });
  return html`
    <div class="home-family" role="group" aria-labelledby="whoPlays">
      <p id="whoPlays">Quem vai jogar?</p>
      <div class="home-pair">
        ${people.map(({ key, name, accountText, day, level }, i) => {
          const sameNamePeople = people.filter((other) => other.name === name && other.key !== key);
          const distinction = sameNamePeople.some((other) => other.accountText === accountText)
            ? level
            : accountText;
          return html`
            <button id=${key === currentFarm.key ? 'play' : `play-${i}`} class="btn big" @click=${() => continueFarm(key)}>
              <b>${name}</b>
              <small>Dia ${day}${sameNamePeople.length ? ` · ${distinction}` : ''}</small>
            </button>
          `;
        })}
      </div>
    </div>
  `;
}

function buttonTexts(farm: FarmSummary | null) {
  if (farm) {
    const owner = currentFarmOwner();
    return ['Continuar', `${owner && `De ${owner} · `}${homeSaveLine(farm)}`];
  }
  return mayFarmBeOnlyInCloud()
    ? ['Buscar minha fazenda', 'Ela ainda não veio da nuvem']
    : ['Começar', 'Sua fazenda nova te espera'];
}

/** Draws the buttons that continue a saved farm or start the first one. `farm`: the current farm. */
export function playButtons(farm: FarmSummary | null, continueFarm: (key: string) => void) {
  const farms = farmsToChooseFrom();
  if (farms.length) return farmChoiceButtons(farms, continueFarm);
  const [label, subtitle] = buttonTexts(farm);
  return html`
    <button id="play" class="btn big" data-quick @click=${() => continueFarm(currentFarm.key)}>
      <b id="playLabel">${label}</b>
      <small id="playSub">${subtitle}</small>
    </button>
  `;
}

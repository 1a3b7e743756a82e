import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { runLater } from '../engine/core/later';
import { plural } from '../engine/core/texts';
import { setWet, tiles } from './beds';
import { clearBuffs } from './buffs';
import { buildings } from './buildings';
import { produceAt } from './feeding';
import { newsTitle, news as tell } from './news';
import { clearHaunts, type Raid } from './night';
import { saveGame } from './page';
import { player } from './player';
import { seasonDawn } from './seasons';
import { rollWeather } from './weather';
import { fillCans } from './well';

/** Starts the market's new day. Returns its news, or ''. */
export const marketDawn = hook((): string => '');

/** Starts the orchard's new day. */
export const pomarDawn = hook((): void => {});

/** Starts the workers' new day. Returns how many of them have no meal. */
export const workersDawn = hook((): number => 0);

/** Starts the animals' new day. Returns a message for each that grew up, was born or hatched. */
export const criaDawn = hook((): string[] => []);

const RAIN_MESSAGE = 'Hoje vai dar uma pancada de chuva: ela rega a horta';

/** What happened during the night, for the morning's messages. */
interface NightSummary {
  raid?: Raid | undefined;
  /** how many animals produced something */
  made: number;
  /** how many workers have no meal */
  hungry: number;
  /** true if there will be a shower today */
  rain: boolean;
  /** true if buffs from dishes have ended */
  buffs: boolean;
  /** the market's news */
  news: string;
}

/** Starts the next day. `raid` tells what the haunts did while the player slept. */
export const dawn = hook((raid?: Raid): void => {
  game.day++;
  game.t = 0;
  game.nightSpawned = 0;
  pomarDawn();
  for (const tile of tiles.values()) setWet(tile, false);
  let made = 0;
  for (const building of buildings) if (building.fed) made += produceAt(building);
  clearHaunts();
  const buffs = clearBuffs(); // before healing, as it lowers the maximum health
  fillCans();
  player.hp = player.maxHp;
  const hungry = workersDawn();
  const rain = rollWeather();
  const bred = runSafely(criaDawn, []);
  const news = runSafely(marketDawn, '');
  const season = seasonDawn();

  const night = { raid, made, hungry, rain, buffs, news };
  const sub = mainNews(night);
  const rest = otherNews(night);
  if (season) {
    newsTitle(season.title, `Dia ${game.day} · ${season.sub}`);
    if (sub) rest.unshift(sub);
  } else newsTitle(`Dia ${game.day}`, sub || 'A terra secou: hora de regar');
  showMessagesLater(rest);
  showMessagesLater(bred, Math.max(1, rest.length));
  saveGame();
});

/** Runs a step. An error in it is logged, so that the rest of the morning still happens. */
function runSafely<T>(step: () => T, otherwise: T): T {
  try {
    return step();
  } catch (error) {
    console.error('Uma parte do amanhecer falhou', error);
    return otherwise;
  }
}

/** Returns the most important news of the morning, for the banner. */
function mainNews({ raid, hungry, rain, made }: NightSummary): string {
  if (raid && raid.lost > 0) {
    const plants = plural(raid.lost, 'planta', 'plantas');
    return `Enquanto você dormia, as assombrações estragaram ${plants}`;
  }
  if (hungry > 0) {
    const who = plural(hungry, 'trabalhador está', 'trabalhadores estão');
    return `${who} sem comida na cozinha`;
  }
  if (rain) return RAIN_MESSAGE;
  if (made > 0) return `${plural(made, 'animal produziu', 'animais produziram')} durante a noite`;
  if (raid && raid.threat > 0 && [...tiles.values()].some(({ crop }) => crop))
    return 'A horta protegida amanheceu inteirinha';
  return '';
}

function otherNews({ raid, hungry, rain, buffs, news }: NightSummary): string[] {
  const lost = raid?.lost ?? 0;
  const list: string[] = [];
  if (buffs) list.push('Os bônus dos pratos acabaram durante a noite');
  if (rain && (lost > 0 || hungry > 0)) list.push(RAIN_MESSAGE);
  if (news) list.push(news);
  if (lost > 0 && !buildings.some((building) => building.type === 'espantalho')) {
    list.push('Dica: o espantalho protege a horta à noite');
  }
  if (raid?.broke) {
    list.push('As assombrações quebraram a cerca de noite: conserte com o martelo');
  } else if (raid?.held) list.push('A cerca segurou as assombrações a noite toda');
  return list;
}

/** Shows messages one after the other, following `after` others that are already waiting. */
function showMessagesLater(list: string[], after = 0) {
  list.forEach((text, i) => {
    runLater(1.5 + 2.9 * (after + i), () => {
      if (game.state !== 'menu') tell(text);
    });
  });
}

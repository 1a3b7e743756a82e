import { setFields } from '../../engine/core/set';
import { offerReload, PageTooOldError } from '../../farm/load-module';
import { api, errorMessageOf, readReply } from '../../online/account/api';
import {
  cargaCorre,
  cargaFim,
  cargaMostra,
  cargaPasso,
  cargaQuadro,
  cargaSai,
} from '../loading/loading';
import { mapa, mwMonta } from '../map/map';
import { mwPlacasRefaz } from '../map/view';
import { mwRostosJa } from '../people/faces';
import { nov } from '../people/news';
import type { Person } from '../wire';
import { moveHint } from './hint';
import { MUNDO, mundoFecha, redrawWorldScreen, worldReplySchema } from './state';

/** The message in the middle of the map. */
export const mapMessage = {
  title: '',
  text: '',
  /** label of its button: "Entendi" closes the World map, "Tentar de novo" loads it again */
  buttonLabel: '' as '' | 'Entendi' | 'Tentar de novo',
};

/** Shows a message in the middle of the map; without arguments, hides it. */
export function mwMeio(
  title = '',
  text = '',
  buttonLabel: typeof mapMessage.buttonLabel = '',
): void {
  setFields(mapMessage, { title, text, buttonLabel });
  redrawWorldScreen();
}

/** Builds the map; null if its code couldn't be loaded. */
const tryToBuildMap = (people: readonly Person[]) =>
  mwMonta(people).catch((error) => {
    console.error(error);
    if (error instanceof PageTooOldError) offerReload();
    return null;
  });

/** Number of farms to load besides the player's own. */
const MW_MAX = 200;

/** Loads everybody's farms and builds the map, behind the loading screen. */
export async function mwCarrega(): Promise<void> {
  const requestNumber = ++MUNDO.latestRequestNumber;
  const isOutdated = () => requestNumber !== MUNDO.latestRequestNumber || !MUNDO.isOpen;
  mwMeio();
  cargaMostra('Indo para o Mundo', 'mundo', mundoFecha);
  cargaCorre(45, 'Buscando as fazendas');
  const reply = await api('GET', `/mundo?n=${MW_MAX}`);
  if (isOutdated()) return;
  const worldData = readReply(reply, worldReplySchema);
  const showError = () => {
    cargaSai();
    mwMeio('Não deu para abrir o Mundo', errorMessageOf(reply, 'Tente de novo.'), 'Tentar de novo');
  };
  if (!worldData) {
    showError();
    if (!mapa.farms.length) await tryToBuildMap([]);
    return;
  }
  MUNDO.worldData = worldData;
  const { eu: ownStats, minha: ownFarm, gente: otherFarms } = worldData;
  setFields(nov, { visitasNovas: ownStats.visitasNovas, pedidos: ownStats.pedidos });
  cargaPasso(50, 'Montando o mapa');
  await cargaQuadro();
  if (isOutdated()) return;
  const isDrawn = await tryToBuildMap(ownFarm ? [ownFarm, ...otherFarms] : otherFarms);
  if (isOutdated()) return;
  if (isDrawn === null) {
    showError();
    return;
  }
  if (!isDrawn) {
    cargaSai();
    mwMeio('Este aparelho não conseguiu desenhar o mapa.');
    return;
  }
  if (otherFarms.length) mwMeio();
  else {
    mwMeio(
      'Ainda não tem ninguém por aqui',
      'Quando outros jogadores com conta jogarem, as casas deles aparecem neste mapa.',
    );
  }
  cargaPasso(70, 'Preparando o desenho');
  await cargaQuadro();
  if (isOutdated()) return;
  cargaPasso(80, 'Desenhando os moradores');
  if (MUNDO.element)
    await mwRostosJa(MUNDO.element, 900, (share) => !isOutdated() && cargaPasso(80 + 17 * share));
  if (isOutdated()) return;
  await cargaFim(900);
  if (isOutdated()) return;
  moveHint.setShown(mapa.isLargerThanScreen);
  mwPlacasRefaz();
}

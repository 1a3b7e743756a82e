import * as v from 'valibot';
import { isPlayingOrInPanel } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { listSkippingInvalid } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { runLater } from '../../engine/core/timers';
import { banner } from '../../engine/effects/banner';
import { START } from '../../engine/world/landmarks';
import { multiplayerRole } from '../../farm/deed';
import { placePlayer } from '../../farm/doors';
import { isFarmThreatened } from '../../farm/haunts/spawning';
import { closeAllPanels, isTutorialOn, saveGame, toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { applyState, serializeGame } from '../../farm/saved';
import { api, errorMessageOf, readReply } from '../../online/account/api';
import { cloudPush } from '../../online/account/cloud';
import { acct } from '../../online/account/state';
import { reloadGame } from '../../shell/profile/profile-panel';
import { readCurrentFarm } from '../../shell/save-file';
import { ajudaEntrou, type PendingHelp } from '../help/arrival';
import { ajudaBusca } from '../help/delivery';
import { ajudaSaindo } from '../help/help';
import {
  CARGA,
  cargaCorre,
  cargaFim,
  cargaMostra,
  cargaPasso,
  cargaQuadro,
  cargaSai,
  holdPlayerWhileLoading,
} from '../loading/loading';
import { mwNovidades } from '../people/news';
import { helpItemSchema, personSchema } from '../wire';
import { MUNDO, mundoFecha } from '../world/state';
import { visitaBarra } from './bar';
import { canVisit, visitaAbrir } from './hooks';
import { clearRememberedFarm, loadOwnersGoods, rememberOwnFarm, runAsOwner } from './own-farm';
import { isAloneOnOwnFarm, visita } from './state';
import './camera';
import './restrictions';

const farmReplySchema = v.object({ data: v.record(v.string(), v.unknown()), dono: personSchema });
type FarmReply = v.InferOutput<typeof farmReplySchema>;
const helpReplySchema = v.object({
  itens: listSkippingInvalid(
    v.object({ ...helpItemSchema.entries, meu: v.fallback(v.boolean(), false) }),
  ),
});

const WELCOME_TEXT = 'Colha, corte árvores, quebre pedras, minere e pesque: vai tudo para o dono';
const LOAD_ERROR = 'Não deu para abrir essa fazenda.';
const GO_OUTSIDE_HINT = 'Saia para o lado de fora para visitar.';

/** `isRunning` is true while another farm, or the player's own, is being loaded. */
const farmLoading = { isRunning: false };

/** Tells why the player can't visit another farm now; null if they can. */
function refusalReason(): string | null {
  if (visita.on) return 'Volte para a sua fazenda antes de visitar outra.';
  if (multiplayerRole()) return 'Visitar é só no jogo solo.';
  return inside.isAwayFromFarm ? GO_OUTSIDE_HINT : null;
}

canVisit.answer(
  () => !!acct.user && isAloneOnOwnFarm() && !farmLoading.isRunning && !isTutorialOn(),
);

visitaAbrir.answer(async (id, nick) => {
  if (farmLoading.isRunning) return false;
  const refusal = refusalReason();
  if (refusal) {
    toast(refusal);
    return false;
  }
  farmLoading.isRunning = true;
  try {
    return await new Promise<boolean>((resolve, reject) => {
      const cancel = () => {
        cargaSai();
        resolve(false); // the next visit can begin without waiting for this response
      };
      beginVisit(id, nick, cancel).then(resolve, reject);
    });
  } finally {
    farmLoading.isRunning = false;
  }
});

/**
 * Loads another player's farm behind the loading screen, and begins the visit; false if it failed or was cancelled. The
 * back key calls `cancel`.
 */
async function beginVisit(id: number, nick: string, cancel: () => void): Promise<boolean> {
  const screenNumber = cargaMostra(
    nick ? `Indo para a fazenda de ${nick}` : 'Indo visitar',
    'casa',
    cancel,
  );
  const isStillShown = () => CARGA.isShown && CARGA.screenNumber === screenNumber;
  cargaCorre(50, 'Buscando a fazenda');
  const response = await api('GET', `/mundo/fazenda/${id}`, undefined, { timeout: 25_000 });
  if (!isStillShown()) return false;
  const farmReply = readReply(response, farmReplySchema);
  if (!farmReply) {
    cargaSai();
    toast(errorMessageOf(response, `${LOAD_ERROR} Tente de novo.`));
    return false;
  }
  cargaPasso(60, 'Montando a fazenda');
  await cargaQuadro();
  if (!isStillShown()) return false;
  const helpResponse = await api('GET', `/ajuda/de/${id}`, undefined, { timeout: 12_000 });
  if (!isStillShown()) return false;
  CARGA.releasePlayer();
  if (!visitaEntra(farmReply, readReply(helpResponse, helpReplySchema)?.itens)) {
    cargaSai();
    return false;
  }
  holdPlayerWhileLoading();
  cargaPasso(90);
  await cargaQuadro();
  await cargaFim(900);
  if (visita.on) banner(`Fazenda de ${farmReply.dono.nick}`, WELCOME_TEXT);
  return true;
}

/** Replaces the player's farm by another player's; true if the visit has begun. */
export function visitaEntra(
  { data, dono: owner }: FarmReply,
  pendingHelp: readonly PendingHelp[] = [],
): boolean {
  if (visita.on) return false;
  if (MUNDO.isOpen) mundoFecha(true);
  closeAllPanels();
  if (!isPlayingOrInPanel() || inside.isAwayFromFarm) {
    toast(GO_OUTSIDE_HINT);
    return false;
  }
  const ownFarm = saveGame() ? readCurrentFarm().farm : null;
  if (!ownFarm) {
    toast('Não deu para guardar a sua fazenda antes da visita.');
    return false;
  }
  void cloudPush();
  rememberOwnFarm(ownFarm);
  visita.isLoadingFarm = true;
  try {
    loadOwnersGoods(data);
    runAsOwner(() => applyState(data, 'purse'));
  } catch (error) {
    console.error('A fazenda visitada não carregou', error);
    if (loadOwnFarm(ownFarm)) toast(LOAD_ERROR);
    return false;
  }
  setFields(visita, { on: true, isLoadingFarm: false, owner, hasLiked: owner.curti });
  ajudaEntrou(pendingHelp);
  placePlayer({ ...START, yaw: 0 });
  visitaBarra(true, () => void visitaSai());
  return true;
}

/** Resets everything that belongs to the visit. */
function resetVisit() {
  // tells the farm's owner what else the visitor has done; needs `visita.owner`, which is cleared below
  ajudaSaindo();
  clearRememberedFarm();
  setFields(visita, { on: false, isLoadingFarm: false, owner: null, hasLiked: false });
  visitaBarra(false);
}

/** Loads the player's own farm again; reloads the page if that fails. */
function loadOwnFarm(farm: unknown): boolean {
  // `applyState` ends the visit only if `on` is true. A visit that failed to begin must end, too, so set it here.
  setFields(visita, { on: true, isLoadingFarm: true });
  try {
    applyState(farm);
    return true;
  } catch (error) {
    console.error('A fazenda não voltou: a página abre de novo', error);
    reloadGame();
    return false;
  }
}

// Loading the player's own farm ends the visit, also if it comes from another tab or device.
applyState.wrap((inner) => (...args) => {
  if (!visita.on) return inner(...args);
  visita.on = false; // otherwise the time since the player's farm was saved wouldn't be simulated
  try {
    inner(...args);
  } catch (error) {
    setFields(visita, { on: true, isLoadingFarm: true });
    throw error;
  }
  resetVisit();
});

/** Ends the visit and returns to the player's farm. */
export async function visitaSai(): Promise<void> {
  if (!visita.on || farmLoading.isRunning) return;
  // an earlier attempt to load the player's farm failed halfway: reload the page, which loads it from storage
  if (visita.isLoadingFarm) return reloadGame();
  farmLoading.isRunning = true;
  closeAllPanels();
  saveGame();
  try {
    cargaMostra('Voltando para a sua fazenda', 'casa');
    cargaPasso(35, 'Arrumando a sua fazenda');
    await cargaQuadro();
    // taken from memory, not from storage: a full device may not have saved everything that the player carries
    if (!loadOwnFarm(JSON.parse(JSON.stringify(serializeGame())))) return;
    cargaPasso(90);
    await cargaQuadro();
    await cargaFim(700);
  } finally {
    farmLoading.isRunning = false;
  }
  $('game')?.focus({ preventScroll: true });
  banner(
    'De volta para casa',
    isFarmThreatened() ? 'Ainda é noite: as assombrações voltaram a andar' : '',
  );
  void mwNovidades(true);
  runLater(2.5, () => void ajudaBusca(true));
}

// In the phone app, the back key shows this text when nothing is left to close, and sets `__bk`: a second press then
// closes the game. During a visit the first press leads home instead.
toast.wrap((inner) => (text) => {
  if (!visita.on || !/voltar de novo para sair/i.test(text)) return inner(text);
  Object.assign(window, { __bk: 0 });
  void visitaSai();
});

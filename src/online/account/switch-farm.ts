import { game, isPlayingOrInPanel } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { closePanels, saveGame, toast } from '../../farm/page';
import { mustWaitForFarm } from '../../shell/home/begin';
import { home, homeMsg, renderHome, startGameWhenLoaded } from '../../shell/home/home';
import {
  currentFarm,
  ensureFarmStored,
  noteFarmChoice,
  ownerIdOf,
  peekCurrentFarm,
  setCurrentFarm,
  storedFarmAt,
} from '../../shell/save-file';
import { net } from '../net';
import { cloudPush } from './cloud';
import {
  copyFarmToAccount,
  describeOwner,
  farmKeysWithButton,
  farmKeysWithoutButton,
  isSamePlayer,
} from './farms';
import { acct, cloud } from './state';
import { askWhichFarm, type FarmOption } from './which-farm';

/** True during a game on a farm that isn't shared with friends. */
export const isPlayingAlone = () => !net.role && isPlayingOrInPanel();

/**
 * True while a video runs, and as long as a comparison may not know its reward: a newer farm mustn't replace this one
 * meanwhile, unless the player chooses it.
 */
export const isWaitingForReward = hook(() => false);

/** Shows a message, on the start screen or in the game. */
export const showMessage = (text: string) => (game.state === 'menu' ? homeMsg(text) : toast(text));

export const NO_SPACE_FOR_OTHER_FARM_TEXT =
  'Este navegador está cheio, e não cabe outra fazenda. Nada mudou.';
export const NO_SPACE_FOR_OWN_FARM_TEXT =
  'Este navegador está cheio, e a sua fazenda não cabe nele. Entre em outro navegador ou aparelho.';

/** Returns the message that tells why the farm can't be loaded from the server. */
export const cloudErrorText = () =>
  cloud.status === 'velho'
    ? 'Para buscar sua fazenda na nuvem, atualize o jogo primeiro.'
    : cloud.status === 'erro'
      ? 'A nuvem está com problema. Tente de novo daqui a pouco.'
      : 'A nuvem não respondeu. Confira a internet e tente de novo.';

/** Saves the current farm before another one replaces it on the screen. If that fails, says so and returns false. */
export function saveBeforeFarmSwitch(): boolean {
  if (isPlayingAlone() ? saveGame() : ensureFarmStored()) return true;
  showMessage('Não deu para salvar a fazenda de agora. Nada mudou.');
  return false;
}

/** Returns the stored farm with this key as an option for the player to choose. */
function createOption(key: string): FarmOption {
  const { farmerName, nickname, accountText } = describeOwner(key);
  const account = nickname ? `conta ${nickname}` : accountText;
  const farm = storedFarmAt(key) ?? undefined;
  const needsCopy = acct.user && farm && ownerIdOf(key) !== acct.user.id;
  return {
    farm,
    key,
    originText: farm ? `${farmerName} · ${account}` : account,
    ...(needsCopy && { buttonLabel: 'Levar uma cópia' }),
  };
}

/**
 * Sorts the choices of an account without a farm: a new farm, or a copy of another one. A phone shows only two choices
 * at once, so the new farm and the most likely copy come first. The most likely copy is that of a farm whose player has
 * the same name, or else of a farm without an account. If there is such a farm, or if all farms belong to the same
 * account, the copy comes before the new farm.
 */
function sortForNewAccount(otherKeys: string[]): string[] {
  const rank = (key: string) => (isSamePlayer(key, currentFarm.key) ? -1 : ownerIdOf(key));
  const [firstKey = '', ...remainingKeys] = otherKeys.sort((a, b) => rank(a) - rank(b));
  const isFirstLikely = rank(firstKey) <= 0 || new Set(otherKeys.map(ownerIdOf)).size === 1;
  return isFirstLikely
    ? [firstKey, currentFarm.key, ...remainingKeys]
    : [currentFarm.key, firstKey, ...remainingKeys];
}

/**
 * Saves the current farm, and lets the player choose another one of this device. A signed-in player gets a copy if the
 * chosen farm isn't their account's. `introText`: text above the choices.
 */
export async function switchFarm(introText?: string) {
  // if the player has opened this from the start screen, the account's own farm may still be loading
  if (!introText && game.state === 'menu' && mustWaitForFarm(() => void switchFarm(), true)) return;
  if (!saveBeforeFarmSwitch()) return;
  const { user } = acct;
  const otherKeys = farmKeysWithoutButton();
  if (!otherKeys.length) return;
  renderHome(); // the start screen is visible behind the choices
  const currentKeys = farmKeysWithButton().length ? [] : [currentFarm.key]; // left out if the start screen has a button for it
  const keys = peekCurrentFarm() ? [...currentKeys, ...otherKeys] : sortForNewAccount(otherKeys);
  const options = keys.map(createOption);
  // warn before a copy changes the account: a father may be playing while his daughter is still signed in
  const defaultIntro = options.some(({ buttonLabel }) => buttonLabel)
    ? `Na conta ${user?.nick}, uma cópia toma o lugar da fazenda de agora. Se a conta não é sua, saia dela antes de jogar.`
    : 'Estas fazendas estão guardadas neste aparelho.';
  const key = (await askWhichFarm(introText ?? defaultIntro, options))?.key;
  if (!key || acct.user?.id !== user?.id) return;
  if (key === currentFarm.key) return startChosenFarm();
  const previousFarm = peekCurrentFarm();
  if (!user || ownerIdOf(key) === user.id) setCurrentFarm(key);
  else if (!copyFarmToAccount(key, user.id)) return showMessage(NO_SPACE_FOR_OTHER_FARM_TEXT);
  if (user) noteFarmChoice(previousFarm);
  renderHome();
  startChosenFarm();
  await cloud.runningUpload;
  await cloudPush('always');
}

/** Views of the start screen that lead to a shared farm. */
const MULTIPLAYER_VIEWS = ['online', 'servers', 'create'];

/** Starts the game after a farm was chosen on the start screen, unless the player was about to join friends. */
export function startChosenFarm(): void {
  if (game.state !== 'menu' || MULTIPLAYER_VIEWS.includes(home.view)) return;
  closePanels(); // the choice may have been opened from the settings
  startGameWhenLoaded(false);
}

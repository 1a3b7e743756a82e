import { MARKET_WORKSHOP, smithSpeaks, toolJobsAt } from '../../defence/tools/jobs';
import { smith } from '../../defence/tools/smith';
import { game } from '../../engine/core/game';
import { pick } from '../../engine/core/random';
import { multiplayerRole } from '../../farm/deed';
import { falaSay } from './say';
import { callFromOtherCharacters, falaChama, falaNpcSpk, readyLineId } from './staff';

// Gives the smith at the market stall a voice, like that of the farm's workers.

function createSmithSpeaker() {
  const { attendant } = smith;
  if (!attendant) return null;
  const [voice, name] = attendant.isWoman ? ['ferreiro_f', 'Ferreira'] : ['ferreiro_m', 'Ferreiro'];
  return falaNpcSpk(attendant, attendant.rig.root, voice, name);
}

smithSpeaks.after(() => {
  const smithSpeaker = multiplayerRole() === 'guest' ? null : createSmithSpeaker();
  if (!smithSpeaker || !smith.attendant) return;
  smith.attendant.rig.root.visible = true;
  const hasBubble = game.state !== 'panel';
  falaSay(smithSpeaker, pick(['comeco1', 'comeco2']), undefined, undefined, { bubble: hasBubble });
});

callFromOtherCharacters.wrap((inner) => () => {
  if (inner()) return true;
  const { attendant } = smith;
  if (!attendant?.rig.root.visible) return false;
  const finishedJob = toolJobsAt(MARKET_WORKSHOP).find(({ done }) => done);
  return falaChama(attendant, createSmithSpeaker(), readyLineId(finishedJob?.tool), 10);
});

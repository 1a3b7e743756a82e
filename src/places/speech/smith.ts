import { MARKET_WORKSHOP, smithOrderStarted, toolJobsAt } from '../../defence/tools/jobs';
import { smith } from '../../defence/tools/smith';
import { game } from '../../engine/core/game';
import { pick } from '../../engine/core/random';
import { multiplayerRole } from '../../farm/deed';
import { falaSay } from './say';
import { falaChama, falaNpcSpk, itemReadyLineId, letCharactersCallOut } from './staff';

// Gives the smith at the market stall a voice, like that of the farm's workers.

function createSmithSpeaker() {
  const { person } = smith;
  if (!person) return null;
  const [voice, name] = person.isWoman ? ['ferreiro_f', 'Ferreira'] : ['ferreiro_m', 'Ferreiro'];
  return falaNpcSpk(person, person.rig.root, voice, name);
}

smithOrderStarted.after(() => {
  const smithSpeaker = multiplayerRole() === 'guest' ? null : createSmithSpeaker();
  if (!smithSpeaker || !smith.person) return;
  smith.person.rig.root.visible = true;
  const hasBubble = game.state !== 'panel';
  falaSay(smithSpeaker, pick(['comeco1', 'comeco2']), undefined, undefined, { bubble: hasBubble });
});

letCharactersCallOut.wrap((inner) => () => {
  if (inner()) return true;
  const { person } = smith;
  if (!person?.rig.root.visible) return false;
  const finishedJob = toolJobsAt(MARKET_WORKSHOP).find(({ done }) => done);
  return falaChama(person, createSmithSpeaker(), itemReadyLineId(finishedJob?.tool), 10);
});

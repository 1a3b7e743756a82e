import { MARKET_WORKSHOP, smithSpeaks, toolJobsAt } from '../../defence/tools/jobs';
import { smith } from '../../defence/tools/smith';
import { game } from '../../engine/core/game';
import { pick } from '../../engine/core/random';
import { netMode } from '../../farm/deed';
import { falaSay } from './say';
import { callFromOthers, falaChama, falaNpcSpk, readyLineId } from './staff';

// Gives the smith at the market stall a voice, like that of the farm's workers.

function speaker() {
  const { npc } = smith;
  if (!npc) return null;
  const [voz, nome] = npc.fem ? ['ferreiro_f', 'Ferreira'] : ['ferreiro_m', 'Ferreiro'];
  return falaNpcSpk(npc, npc.r.root, voz, nome);
}

smithSpeaks.after(() => {
  const who = netMode() === 'guest' ? null : speaker();
  if (!who || !smith.npc) return;
  smith.npc.r.root.visible = true;
  const bubble = game.state !== 'panel';
  falaSay(who, pick(['comeco1', 'comeco2']), undefined, undefined, { bubble });
});

callFromOthers.wrap((inner) => () => {
  if (inner()) return true;
  const { npc } = smith;
  if (!npc?.r.root.visible) return false;
  const ready = toolJobsAt(MARKET_WORKSHOP).find(({ done }) => done);
  return falaChama(npc, speaker(), readyLineId(ready?.tool), 10);
});

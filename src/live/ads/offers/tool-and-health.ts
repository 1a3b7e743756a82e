import {
  breakableToolSchema,
  genderEnding,
  resetToolWear,
  toolArt,
  toolJustBroke,
  toolMax,
} from '../../../defence/tools/wear';
import { pointAbove } from '../../../engine/core/points';
import { floatText } from '../../../engine/effects/floaters';
import { deed } from '../../../farm/deed';
import { hurtPlayer } from '../../../farm/haunts/hurt';
import { itemName } from '../../../farm/items';
import { toast } from '../../../farm/page';
import { inside, player } from '../../../farm/player';
import { toolAway } from '../../../shell/hotbar';
import { adOferta } from '../card';

// Offers to repair a broken tool or to heal the player, in return for watching an advertisement. Guests get these
// offers, too.

/** Seconds for which the player can't be hurt after the healing. */
const INVULNERABLE_TIME = 1.5;
/** Share of the full health below which healing is offered. */
const LOW_HEALTH = 0.3;

/** Repairs a tool (`t`) at once. Runs on the host, which stores the guests' tools. */
const repairTool = deed('ad-tool', { t: breakableToolSchema }, ({ t: tool }) => {
  if (toolAway(tool)) {
    toast(`${toolArt(tool)} já está na oficina.`);
    return;
  }
  resetToolWear(tool);
  toast(`${toolArt(tool)} está consertad${genderEnding(tool)}: ${toolMax(tool)} usos.`);
  floatText(pointAbove(player.pos, 2.4), `${itemName(tool)} nov${genderEnding(tool)}!`, 'info');
});

toolJustBroke.after((_, tool) => {
  if (toolAway(tool)) return;
  adOferta({
    kind: 'ferramenta',
    icon: tool,
    title: `${toolArt(tool)} quebrou!`,
    text: `Veja um anúncio e ${genderEnding(tool) === 'a' ? 'ela' : 'ele'} volta novinh${genderEnding(tool)}, aqui mesmo`,
    giveReward: () => void repairTool({ t: tool }),
  });
});

hurtPlayer.after(() => {
  if (inside.isAwayFromFarm || player.hp <= 0 || player.hp >= LOW_HEALTH * player.maxHp) return;
  adOferta({
    kind: 'vida',
    icon: 'torta',
    title: 'Vida baixa!',
    text: 'Veja um anúncio e a sua vida enche na hora',
    giveReward: () => {
      if (player.hp <= 0) return;
      player.hp = player.maxHp;
      player.invulnerableTime = Math.max(player.invulnerableTime, INVULNERABLE_TIME);
      floatText(pointAbove(player.pos, 2.4), 'Vida cheia!', 'info');
    },
  });
});

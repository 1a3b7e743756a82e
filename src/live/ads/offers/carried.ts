import {
  restoreTool,
  toolArt,
  toolBroke,
  toolEnd,
  toolMax,
  wearToolSchema,
} from '../../../defence/tools/wear';
import { pointAbove } from '../../../engine/core/points';
import { floatText } from '../../../engine/effects/floaters';
import { deed } from '../../../farm/deed';
import { hurtPlayer } from '../../../farm/haunts/hurt';
import { itemName } from '../../../farm/items';
import { toast } from '../../../farm/page';
import { inside, player } from '../../../farm/player';
import { toolAway, updateSlots } from '../../../shell/hotbar';
import { updateHUD } from '../../../shell/hud';
import { adOferta } from '../card';

// Offers for what a player carries or suffers: broken tools and low health. Guests get these offers, too.

/** Seconds without damage after the healing. */
const INVULNERABLE_TIME = 1.5;
/** Share of the full health below which healing is offered. */
const LOW_HEALTH = 0.3;

/** Repairs a tool at once. Runs on the host, which keeps the guests' tools. */
const repairTool = deed('ad-tool', { t: wearToolSchema }, ({ t }) => {
  if (toolAway(t)) {
    toast(`${toolArt(t)} já está na oficina.`);
    return;
  }
  restoreTool(t);
  toast(`${toolArt(t)} está consertad${toolEnd(t)}: ${toolMax(t)} usos.`);
  floatText(pointAbove(player.pos, 2.4), `${itemName(t)} nov${toolEnd(t)}!`, 'info');
});

toolBroke.after((_, t) => {
  if (toolAway(t)) return;
  adOferta({
    tipo: 'ferramenta',
    ico: t,
    tit: `${toolArt(t)} quebrou!`,
    sub: `Veja um anúncio e ${toolEnd(t) === 'a' ? 'ela' : 'ele'} volta novinh${toolEnd(t)}, aqui mesmo`,
    premio: () => {
      repairTool({ t });
      updateSlots();
      updateHUD();
    },
  });
});

hurtPlayer.after(() => {
  if (inside.indoors || player.hp <= 0 || player.hp >= LOW_HEALTH * player.maxHp) return;
  adOferta({
    tipo: 'vida',
    ico: 'torta',
    tit: 'Vida baixa!',
    sub: 'Veja um anúncio e a sua vida enche na hora',
    premio: () => {
      if (player.hp <= 0) return;
      player.hp = player.maxHp;
      player.invuln = Math.max(player.invuln, INVULNERABLE_TIME);
      updateSlots();
      updateHUD();
      floatText(pointAbove(player.pos, 2.4), 'Vida cheia!', 'info');
    },
  });
});

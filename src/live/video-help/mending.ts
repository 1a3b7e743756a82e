import { adVer } from '../../defence/tools/ad-fix';
import {
  isWearTool,
  restoreTool,
  toolArt,
  toolBroken,
  toolEnd,
  toolMax,
  type WearTool,
} from '../../defence/tools/wear';
import { capitalize, seu } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { itemName } from '../../farm/items';
import { toast } from '../../farm/page';
import { toolAway, updateSlots } from '../../shell/hotbar';
import { updateHUD } from '../../shell/hud';
import { AJUDA } from '../../social/help/help';
import { ajConsertoJan, ajTemVideo } from '../../social/help/offers';
import { ajJanAbre } from './window';

const canMend = (t: WearTool) => toolBroken(t) && !toolAway(t);

ajConsertoJan.answer((t) => {
  if (!isWearTool(t) || !canMend(t) || !ajTemVideo()) return false;
  const end = toolEnd(t);
  const name = itemName(t).toLowerCase();
  ajJanAbre({
    ico: t,
    tit: `Consertar ${end} ${name}?`,
    sub: `${capitalize(seu(name))} ${name} quebrou. Assista a um vídeo e ${end === 'a' ? 'ela' : 'ele'} fica nov${end} aqui mesmo, na hora, sem gastar material.`,
    bt: 'Ver vídeo e consertar',
    peq: `Fica nov${end}: ${toolMax(t)} usos`,
    ver: () => adVer('ferramenta', () => mend(t)), // repairs the visitor's own tool, even after the visit
    nao: () => void AJUDA.consNao.add(t),
  });
  return true;
});

function mend(t: WearTool) {
  if (!canMend(t)) return;
  restoreTool(t);
  toast(`${toolArt(t)} ficou nov${toolEnd(t)}!`);
  sfx.level();
  updateSlots();
  updateHUD();
}

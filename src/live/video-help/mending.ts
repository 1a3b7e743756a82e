import { adVer } from '../../defence/tools/ad-fix';
import {
  isWearTool,
  makeWhole,
  TOOLS,
  toolArt,
  toolBroken,
  toolMax,
  type WearTool,
} from '../../defence/tools/wear';
import { sfx } from '../../engine/sound/sfx';
import { toast } from '../../farm/page';
import { toolAway, updateSlots } from '../../shell/hotbar';
import { updateHUD } from '../../shell/hud';
import { AJUDA } from '../../social/help/help';
import { ajConsertoJan, ajTemVideo } from '../../social/help/offers';
import { ajJanAbre } from './window';

const canMend = (t: WearTool) => toolBroken(t) && !toolAway(t);

ajConsertoJan.answer((t) => {
  if (!isWearTool(t) || !canMend(t) || !ajTemVideo()) return false;
  const { fem, label } = TOOLS[t];
  const name = label.toLowerCase();
  ajJanAbre({
    ico: t,
    tit: `Consertar ${fem ? 'a' : 'o'} ${name}?`,
    sub: `${fem ? 'Sua' : 'Seu'} ${name} quebrou. Assista a um vídeo e ${fem ? 'ela fica nova' : 'ele fica novo'} aqui mesmo, na hora, sem gastar material.`,
    bt: 'Ver vídeo e consertar',
    peq: `Fica ${fem ? 'nova' : 'novo'}: ${toolMax(t)} usos`,
    ver: () => adVer('ferramenta', () => mend(t)), // his own tool, wherever he is by then
    nao: () => void AJUDA.consNao.add(t),
  });
  return true;
});

function mend(t: WearTool) {
  if (!canMend(t)) return;
  makeWhole(t);
  toast(`${toolArt(t)} ficou ${TOOLS[t].fem ? 'nova' : 'novo'}!`);
  sfx.level();
  updateSlots();
  updateHUD();
}

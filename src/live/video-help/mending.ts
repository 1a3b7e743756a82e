import { adVer } from '../../defence/tools/ad-fix';
import {
  type BreakableTool,
  genderEnding,
  isBreakableTool,
  resetToolWear,
  toolArt,
  toolBroken,
  toolMax,
} from '../../defence/tools/wear';
import { capitalize, possessiveOf } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { itemName } from '../../farm/items';
import { toast } from '../../farm/page';
import { toolAway } from '../../shell/hotbar';
import { AJUDA } from '../../social/help/help';
import { ajConsertoJan, ajTemVideo } from '../../social/help/offers';
import { ajJanAbre } from './window';

const canMend = (tool: BreakableTool) => toolBroken(tool) && !toolAway(tool);

ajConsertoJan.answer((tool) => {
  if (!isBreakableTool(tool) || !canMend(tool) || !ajTemVideo()) return false;
  const genderLetter = genderEnding(tool);
  const name = itemName(tool).toLowerCase();
  ajJanAbre({
    icon: tool,
    title: `Consertar ${genderLetter} ${name}?`,
    text: `${capitalize(possessiveOf(name))} ${name} quebrou. Assista a um vídeo e ${genderLetter === 'a' ? 'ela' : 'ele'} fica nov${genderLetter} aqui mesmo, na hora, sem gastar material.`,
    buttonText: 'Ver vídeo e consertar',
    buttonHint: `Fica nov${genderLetter}: ${toolMax(tool)} usos`,
    // not `playHelpVideo`: the tool is the player's own, and mending it is no help for the visited farm
    onAccept: () => adVer('ferramenta', () => mendTool(tool)),
    onDecline: () => void AJUDA.refusedRepairs.add(tool),
  });
  return true;
});

function mendTool(tool: BreakableTool) {
  if (!canMend(tool)) return;
  resetToolWear(tool);
  toast(`${toolArt(tool)} ficou nov${genderEnding(tool)}!`);
  sfx.level();
}

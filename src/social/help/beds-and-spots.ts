import { type Pos, pointAbove } from '../../engine/core/points';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { findSpot } from '../../engine/world/spots';
import { startAct } from '../../farm/actions';
import { countAnimalsIn } from '../../farm/animals/animals';
import { getTile, isRipe, makeTile, type Tile, tileKey } from '../../farm/beds';
import { needsFeed } from '../../farm/building/pen';
import { obraChave } from '../../farm/building/speed-up';
import '../../farm/building/sites';
import { works } from '../../farm/building/works';
import { findBuilding } from '../../farm/buildings';
import { harvest, useToolOnBed } from '../../farm/field-work';
import { reportVisitorHelp, type VisitorHelp } from '../../farm/help';
import { goodsText, itemDefOf } from '../../farm/items';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { parseSpotId, SPOT_KINDS, useSpot } from '../../farm/use';
import { ajSoPode } from './arrival';
import { AJUDA, ajNick } from './help';
import { ajPlanta, ajPlantarJan, ajRacaoJan, ajTemVideo, offerBuildingWorkHelp } from './offers';

/** True if the visitor still has seeds that they got for watching a video. */
export const ajSemTem = () => (AJUDA.seeds?.count ?? 0) > 0;

const videoOnlyText = (actionText: string) =>
  `${actionText} você assiste a um vídeo, e o vídeo só existe no aplicativo do celular.`;

// --- beds ---

/** True if a visitor can plant in this bed: it is empty, and they have seeds or can get some by watching a video. */
export const canPlantIn = (tile?: Tile): boolean =>
  !!tile?.isTilled && !tile.crop && (ajSemTem() || ajTemVideo());

/** Harvests a bed of the visited farm, plants there, or uses the tool in hand; otherwise calls `onNothingToDo`. */
export function ajTile(i: number, j: number, onNothingToDo = ajSoPode): void {
  const tile = getTile(i, j);
  const { tileWork } = itemDefOf(player.tool) ?? {};
  if (tile && isRipe(tile)) {
    if (AJUDA.plant.has(tileKey(i, j))) {
      toast(`Essa foi plantada pela ajuda: fica para ${ajNick()} colher.`);
      return;
    }
    useToolOnBed('semente', tile, () => harvest(tile));
  } else if (canPlantIn(tile)) {
    if (ajSemTem()) ajPlanta(i, j);
    else ajPlantarJan();
  } else if (tileWork?.whyVisitorCannotUse) {
    const refusal = tileWork.whyVisitorCannotUse(tile) ?? tileWork.whyNotUse(i, j, tile);
    if (refusal) toast(refusal);
    else if (toolReady(player.tool)) tileWork.run(tile ?? makeTile(i, j));
  } else if (tile?.isTilled && !tile.crop) toast(videoOnlyText(`Para plantar para ${ajNick()}`));
  else onNothingToDo();
}

// --- spots: things other than beds that a visitor can use, such as troughs ---

const findPen = (buildingId: string) => findBuilding(Number(buildingId));

function helpAtTrough(buildingId: string) {
  const building = findPen(buildingId);
  if (!building) return;
  if (!countAnimalsIn(building)) toast('Ainda não tem bicho nesse abrigo.');
  else if (building.fed) toast('Esse cocho já está com ração.');
  else if (ajTemVideo()) ajRacaoJan(building);
  else toast(videoOnlyText(`Para dar ração aos bichos de ${ajNick()}`));
}

function helpAtBuildingSite(siteId: string) {
  const work = works.find((w) => w.site?.id === Number(siteId));
  if (work) offerBuildingWorkHelp(obraChave(work));
  else {
    const laterHint = ajTemVideo() ? ' Quando ela começar, dá para ajudar vendo um vídeo.' : '';
    toast(`Essa obra ainda espera o material.${laterHint}`);
  }
}

const { cocho: troughSpotKind, obra: buildingSiteSpotKind } = SPOT_KINDS;
if (troughSpotKind)
  troughSpotKind.visitorAccess = {
    use: helpAtTrough,
    isOffered: (id) => ajTemVideo() && needsFeed(findPen(id)),
  };
if (buildingSiteSpotKind)
  buildingSiteSpotKind.visitorAccess = {
    use: helpAtBuildingSite,
    isOffered: () => false,
  };

/** Does a visitor's work at a spot, and reports it to the farm's owner, who gets the goods. */
function helpAtSpot(help: VisitorHelp, idSuffix: string, position: Pos) {
  const goods: Record<string, number> = {};
  const yieldCount = help.apply(
    idSuffix,
    (item, amount) => (goods[item] = (goods[item] ?? 0) + amount),
    {},
  );
  if (!yieldCount) {
    toast('Aqui não precisa de ajuda agora.');
    return;
  }
  startAct('semente', position.x, position.z);
  sfx.pickup();
  const resultText =
    help.ownerMessage === 'goods'
      ? `+${goodsText(Object.entries(goods))}`
      : help.ownerMessage(yieldCount);
  floatText(pointAbove(position, 1.6), `${resultText} para ${ajNick()}`, 'info', 1.4);
  reportVisitorHelp(help, idSuffix);
}

/** True if visitors can't use this spot. */
export const isClosedToVisitors = (id: string) => !parseSpotId(id).kind?.visitorAccess;

/** Uses a spot of the visited farm. */
export function ajSpot(id: string): void {
  const { kind, idSuffix } = parseSpotId(id);
  const visitorAccess = kind?.visitorAccess;
  if (!visitorAccess) ajSoPode();
  else if (visitorAccess === true) useSpot(id);
  else if ('apply' in visitorAccess)
    helpAtSpot(visitorAccess, idSuffix, findSpot(id) ?? player.pos);
  else visitorAccess.use(idSuffix);
}

/** True if the Use action may choose this spot during a visit, and a ring on the ground marks it. */
export function isSpotOfferedToVisitors(id: string): boolean {
  const { kind, idSuffix } = parseSpotId(id);
  const visitorAccess = kind?.visitorAccess;
  return typeof visitorAccess === 'object' && 'isOffered' in visitorAccess
    ? visitorAccess.isOffered(idSuffix)
    : !!visitorAccess;
}

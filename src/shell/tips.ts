import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { oA } from '../engine/core/texts';
import { landLocked } from '../engine/world/land';
import { animals, livingIn } from '../farm/animals/animals';
import { waiting } from '../farm/animals/homes';
import { bag, have, seedOf } from '../farm/bag';
import { isRipe, soilCount, tiles } from '../farm/beds';
import { placement } from '../farm/building/placing';
import { buildings, sites } from '../farm/buildings';
import { BUILDS, RES_NAME } from '../farm/catalogue';
import { portionsOf, RECIPES } from '../farm/interior/recipes';
import { stove, stoveDone } from '../farm/interior/stove';
import { isFood } from '../farm/items';
import { keyOf } from '../farm/page';
import { inside, player } from '../farm/player';
import { bedtime } from '../farm/sleep';
import { workHours } from '../farm/workers/day';
import { kitchenB, workers, workHouse } from '../farm/workers/worker';

/** Where each building material is found. */
export const RES_HINT: Record<string, string> = {
  madeira: 'corte árvores com o machado',
  pedra: 'quebre pedras com a picareta',
  gosma: 'espante os espantalhos assombrados à noite (eles deixam palha)',
  ferro: 'quebre os veios de ferro na mina com a picareta',
};

/** What the player could do next; words between <b> and </b> stand out. */
export const nextTip = hook((): string => {
  if (inside.indoors) return homeTip();
  return (
    placingTip() ??
    shelterTip() ??
    siteTip() ??
    stoveTip() ??
    helperTip() ??
    fieldTip() ??
    animalTip() ??
    restTip()
  );
});

/** While the hands hold what shall be built. */
function placingTip(): string | null {
  const row = BUILDS[placement.now?.type ?? ''];
  if (!row) return null;
  return row.instant
    ? 'Clique nos quadrados para colocar <b>caminho de pedra</b> · <b>Esc</b> termina'
    : `Ande com ${oA(row.name)} <b>${row.name.toLowerCase()}</b> ou arraste até o lugar e confirme · <b>R</b> gira · <b>Esc</b> cancela`;
}

function homeTip(): string {
  if (stoveDone()) return 'Tem comida pronta no <b>fogão</b>: clique para pegar';
  if (bedtime()) return 'Clique na <b>cama</b> para dormir até amanhã';
  return !stove.recipe && Object.keys(RECIPES).some((k) => portionsOf(k) > 0)
    ? 'Use o <b>fogão</b> para cozinhar e vender mais caro'
    : 'Ande até a <b>porta</b> para sair de casa';
}

/** Hens without a house come before everything else. */
function shelterTip(): string | null {
  if (!waiting.galinha) return null;
  const isCoop = ({ type }: { type: string }) => type === 'galinheiro';
  if (buildings.some(isCoop) || sites.some(isCoop)) return null;
  const wood = BUILDS.galinheiro.cost.madeira ?? 0;
  return bag.wood < wood
    ? `Suas galinhas estão sem abrigo. Corte árvores com o <b>machado</b>${keyOf('machado')}: madeira ${bag.wood}/${wood}`
    : 'Já tem madeira! Aperte <b>B</b> e marque o <b>galinheiro</b> no seu terreno';
}

function siteTip(): string | null {
  const site = sites[0];
  const plan = site && BUILDS[site.type];
  if (!plan) return null;
  const short = Object.keys(plan.cost).filter((k) => (site.got[k] ?? 0) < (plan.cost[k] ?? 0));
  const [first] = short;
  if (!first) return null;
  const list = short
    .map((k) => `${(plan.cost[k] ?? 0) - (site.got[k] ?? 0)} ${RES_NAME[k] ?? k}`)
    .join(', ');
  const name = plan.name.toLowerCase();
  return short.some((k) => have(k) > 0)
    ? `Leve o material até a <b>obra d${oA(name)} ${name}</b> e clique nela (falta ${list})`
    : `A obra d${oA(name)} ${name} precisa de <b>${list}</b>: ${RES_HINT[first] ?? ''}`;
}

const stoveTip = () => (stoveDone() ? 'Tem comida pronta no <b>fogão</b> de casa' : null);

function animalTip(): string | null {
  if (animals.some((a) => a.ready)) {
    return 'Chegue perto dos animais com ícone para pegar <b>ovos e leite</b>';
  }
  const hungry = bag.racao > 0 && buildings.some((b) => b.feeder && !b.fed && livingIn(b));
  return hungry ? 'Ponha <b>ração</b> no cocho para ter ovos e leite' : null;
}

/** Helpers who can't begin, or can't go on. */
function helperTip(): string | null {
  if (!workHouse()) return null;
  if (!workers.length) {
    return 'Clique na <b>casa dos trabalhadores</b> para contratar um ajudante';
  }
  if (!workHours() || workers.every((w) => w.fedToday || w.job === 'folga')) return null;
  return kitchenB()
    ? 'Trabalhadores com fome: ponha cenoura, milho, ovo ou abóbora na <b>cozinha</b>'
    : 'Trabalhadores precisam comer: construa a <b>cozinha dos trabalhadores</b> (B)';
}

function fieldTip(): string | null {
  let tilled = false;
  let planted = false;
  let dry = false;
  for (const tile of tiles.values()) {
    tilled ||= tile.soil;
    if (!tile.crop) continue;
    if (isRipe(tile)) return 'Tem planta pronta! Clique nela para <b>colher</b>';
    planted = true;
    dry ||= !tile.wet;
  }
  if (!tilled) {
    return `Pegue a <b>enxada</b>${keyOf('enxada')} e clique na terra do seu terreno para arar`;
  }
  if (!planted && hasSeeds()) {
    return seedOf(player.tool)
      ? 'Clique num canteiro arado para <b>plantar</b> a semente'
      : 'Pegue uma <b>semente</b> na barra e clique num canteiro arado';
  }
  if (!dry) return null;
  return bag.water > 0
    ? `Use o <b>regador</b>${keyOf('regador')} nas plantas: terra escura = regada`
    : 'Regador vazio: encha no <b>poço</b>';
}

/** Once the field needs nothing. */
function restTip(): string {
  if (hasFood()) {
    return 'Venda no <b>mercado</b> (porteira sul) ou cozinhe no <b>fogão</b> de casa';
  }
  if (bedtime()) return 'Já dá para <b>dormir</b>: entre em casa e clique na cama';
  if (!hasSeeds() && soilCount()) {
    return 'Acabaram as sementes: compre no <b>mercado</b> (porteira sul)';
  }
  if (landLocked() && soilCount() < game.plotsMax) {
    return `Are e plante mais <b>canteiros</b> (${soilCount()}/${game.plotsMax}): a colheita traz moedas e experiência`;
  }
  if (landLocked()) {
    return 'Junte <b>madeira e pedra</b> para construir; no <b>mercado</b> há mais canteiros';
  }
  return `Junte madeira e pedra, faça caminhos e compre terrenos nas <b>placas</b> da cerca`;
}

function hasSeeds(): boolean {
  for (const k in bag.seeds) if (bag.seeds[k as keyof typeof bag.seeds] > 0) return true;
  return false;
}

function hasFood(): boolean {
  for (const k in bag.inv) if ((bag.inv[k] ?? 0) > 0 && isFood(k)) return true;
  return false;
}

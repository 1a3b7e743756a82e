import './market.css';
import { html, nothing } from 'lit-html';
import { nowSeconds } from '../engine/core/later';
import { set } from '../engine/core/set';
import { articleOf, count, fmtN, nameForCount, um } from '../engine/core/texts';
import { ico } from '../engine/icons/icons';
import { countFreePlaces } from '../farm/animals/homes';
import { animalOf, prodName } from '../farm/animals/kinds';
import { give, have } from '../farm/bag';
import { buildings } from '../farm/buildings';
import { BUILDS, buildLocked, buildLvl } from '../farm/catalogue';
import { refund } from '../farm/money';
import { closePanels, toast } from '../farm/page';
import { openBuildAt } from '../shell/building/build-panel';
import { buyButton, buySum, H2L } from '../shell/market/cards';
import { animalRow, BUY, type BuyRow, isInMarket, marketRows } from '../shell/market/goods';
import { showShop } from '../shell/market/market';
import { lockLvl } from '../shell/market/trade';
import { MONEY_IN } from '../shell/profile/profile';
import { criaChega } from './arriving';
import { CRIA, CRIA_NIVEL, type CriaDef, criaCasa, criaLiberada } from './kinds';
import './mating';
import { criaCheio, criaLares, criaMacho, criaVaga, criaVagaMacho } from './places';

declare module '../shell/market/goods' {
  interface BuyRow {
    /** type of the house that must be built before this animal can be bought; null if there is room for it */
    casa?: () => string | null;
  }
}

/** Price of mineral salt, in coins. */
const SAL_PRECO = 60;
const BREEDING_LOCKED = `A criação (ter filhotes) libera no nível ${CRIA_NIVEL}`;

MONEY_IN.criacao = 'Venda de animais';

const houseName = (type: string) => (BUILDS[type]?.name ?? '').toLowerCase();

// --- why an animal can't be bought ---

/** True if the farm's females of that kind can have young. */
const canBreed = (type: string) =>
  criaLiberada() && criaLares(type).some((b) => !criaCheio(b) && criaMacho(b));

/** Tells how to get more of these animals without buying them. */
function breedingHint({ sal, ovo, f }: CriaDef): string {
  if (sal) return 'dê sal mineral para ter filhotes';
  return ovo ? 'choque ovos na chocadeira' : `espere as ${nameForCount(2, f)} terem filhotes`;
}

/** Tells why there is no room for another animal; empty if there is. */
function noRoomText(type: string, row: CriaDef, male: boolean): string {
  const home = criaCasa(type);
  const name = houseName(home);
  const genderEnding = articleOf(name);
  const n = criaLares(type).length;
  const article = um(name);
  if (!n) {
    const what = (male ? row.m : row.f).toLowerCase();
    return `Precisa de ${article} ${name}: construa ${article} para comprar ${what}.`;
  }
  if (male ? criaVagaMacho(type) : criaVaga(type) > 0) return '';
  const your = genderEnding === 'a' ? 'Sua' : 'Seu';
  const full =
    n === 1
      ? `${your} ${name} está chei${genderEnding}`
      : `${your}s ${count(n, name)} estão chei${genderEnding}s`;
  const more = canBreed(type) ? ` ou ${breedingHint(row)}` : ' para comprar mais';
  return `${full}${male ? ' (1 macho em cada)' : ''}. Construa outr${genderEnding}${more}.`;
}

// --- what the market sells ---

for (const kind of ['coelho', 'peru', 'cabra']) BUY.push(animalRow(kind));

BUY.push({
  name: 'Sal mineral',
  icon: 'sal_mineral',
  cat: 'fazenda',
  multi: true,
  sub: () =>
    criaLiberada()
      ? `Para a fêmea dar cria (precisa do macho no abrigo) · você tem ${fmtN(have('sal_mineral'))}`
      : `Ter filhotes libera no nível ${CRIA_NIVEL}`,
  price: () => SAL_PRECO,
  buy: (n) => give('sal_mineral', n),
  lockLvl: () => (criaLiberada() ? 0 : CRIA_NIVEL),
  lockTxt: () => BREEDING_LOCKED,
});

function makeMaleRow(type: string, { m, ovo, sal, mPrice }: CriaDef): BuyRow {
  const home = criaCasa(type);
  const use = ovo
    ? 'com ele os ovos chocam na chocadeira'
    : sal
      ? 'com ele e sal mineral a fêmea dá cria'
      : 'com ele as coelhas dão cria sozinhas';
  return {
    name: m,
    icon: `${type}_m`,
    cat: 'animais',
    sub: `Macho: ${use}`,
    price: () => mPrice,
    buy: () => {
      if (criaChega(type, 'm')) return;
      refund(mPrice, 'mercado');
      toast(`Sem vaga para o ${m.toLowerCase()}.`);
    },
    lockLvl: () => {
      if (buildLocked(home)) return Math.max(buildLvl(home), CRIA_NIVEL);
      return criaLiberada() ? 0 : CRIA_NIVEL;
    },
    lockTxt: () =>
      buildLocked(home) && buildLvl(home) > CRIA_NIVEL
        ? `${BUILDS[home]?.name} libera no nível ${buildLvl(home)}`
        : BREEDING_LOCKED,
  };
}

/** Lets the player buy an animal only if there is room for it. Otherwise its row shows why not. */
function requireRoom(row: BuyRow, type: string, male: boolean) {
  const { sub } = row;
  const reason = () => noRoomText(type, CRIA[type] as CriaDef, male);
  row.can = () => !reason();
  row.lacks = () => (criaLares(type).length ? 'Sem vaga' : 'Sem casa');
  row.sub = () => reason() || (typeof sub === 'string' ? sub : sub());
  row.casa = () => (reason() ? criaCasa(type) : null);
}

/** Adds males of every kind that isn't on sale yet, and completes the row of the females. */
function offerAnimals(): void {
  for (const [type, def] of Object.entries(CRIA))
    if (!isInMarket(`${type}_m`)) offerKind(type, def);
}
offerAnimals(); // also now, so that the kinds known so far come first in the list
marketRows.after(offerAnimals);

function offerKind(type: string, def: CriaDef) {
  const females = BUY.find((row) => row.cat === 'animais' && row.icon === type);
  if (females) {
    const product = prodName(animalOf(type).prod);
    females.name = def.f;
    females.sub = () => `Dá ${product} depois da ração · vagas: ${countFreePlaces(type)}`;
    requireRoom(females, type, false);
  }
  const males = makeMaleRow(type, def);
  requireRoom(males, type, true);
  BUY.push(males);
}

// --- what the player can do if there is no room ---

/** Closes the market and shows a building in the build panel. */
function showBuilding(type: string) {
  closePanels();
  if (!openBuildAt(type)) return;
  const name = houseName(type);
  toast(`Construa ${articleOf(name)} ${name} para poder comprar os bichos.`);
}

/** Type of the house that the animal in row `i` needs; null if there is room, or if the row is still locked. */
const missingHouse = (i: number) => {
  const row = BUY[i];
  return row && !lockLvl(row) ? row.casa?.() : null;
};

/** What the large button offered last: the row, the house to build, and when it changed from buying to building. */
const lastOffer = { i: -1, home: null as string | null, turned: Number.NEGATIVE_INFINITY };
/** Seconds after that change in which a click is ignored, because it was still meant for buying. */
const MISCLICK_SECONDS = 0.6;

buyButton.wrap((inner) => (i, n, redraw) => {
  const home = missingHouse(i) ?? null;
  if (lastOffer.i !== i) lastOffer.turned = Number.NEGATIVE_INFINITY;
  else if (home && !lastOffer.home) lastOffer.turned = nowSeconds();
  set(lastOffer, { i, home });
  if (!home) return inner(i, n, redraw);
  const build = () => {
    if (nowSeconds() - lastOffer.turned > MISCLICK_SECONDS) showBuilding(home);
  };
  return html`
    <button class="btn go" data-mbcasa=${home} @click=${build}>
      ${ico('martelo', 's')} Construir ${houseName(home)}
    </button>
  `;
});

buySum.wrap((inner) => (i, n, redraw) => {
  const home = missingHouse(i);
  const type = home && BUILDS[home]?.animal;
  const other = type && criaLares(type).length ? breedingButton(type, redraw) : nothing;
  return other === nothing ? inner(i, n, redraw) : other;
});

/** Button that leads to what the animals need to have young. */
function breedingButton(type: string, redraw: () => void) {
  const { sal, ovo } = CRIA[type] ?? {};
  if (!canBreed(type)) return nothing;
  if (sal) {
    const buySalt = () => {
      H2L.buy = BUY.findIndex(({ icon }) => icon === 'sal_mineral');
      showShop('buy', 'fazenda');
      redraw();
    };
    return html`
      <button class="btn plain other-way" data-mbsal @click=${buySalt}>
        ${ico('sal_mineral', 's')} Comprar sal mineral
      </button>
    `;
  }
  if (!ovo || buildings.some((b) => b.type === 'chocadeira')) return nothing;
  return html`
    <button class="btn plain other-way" data-mbcasa="chocadeira" @click=${() => showBuilding('chocadeira')}>
      ${ico('b_chocadeira', 's')} Construir chocadeira
    </button>
  `;
}

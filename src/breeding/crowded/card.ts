import './card.css';
import { html } from 'lit-html';
import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { integer, listSkippingInvalid, orDefault } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { articleOf } from '../../engine/core/texts';
import { onLeaveFarm } from '../../engine/core/timers';
import { ico } from '../../engine/icons/icons';
import { isMessageAreaFree } from '../../engine/page/messages';
import { type Building, buildings, findBuilding } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { isNight } from '../../farm/clock';
import { criaDawn } from '../../farm/dawn';
import { multiplayerRole } from '../../farm/deed';
import { inside } from '../../farm/player';
import { openBuildTab } from '../../shell/building/build-panel';
import { createHudCard } from '../../shell/hud-card';
import { profile } from '../../shell/profile/profile';
import { abateOpen } from '../panel/panel';
import { criaLarNome } from '../places';
import { lotTemAbate } from '../slaughter/slaughter';
import { criaOpen } from '../trough';
import { lotadoDe, lotOutro, warningSign } from './crowded';

declare module '../../shell/profile/profile' {
  interface Profile {
    /** ids of the overcrowded houses whose warning card the player has already seen */
    lotVisto?: number[];
    /** game day on which the player last saw a card about an overcrowded house */
    lotDia?: number;
  }
}

/** Seconds for which the card about an overcrowded house is shown. */
const LOT_AVISO_S = 10;
/** Minimum number of days between two cards about overcrowded houses. */
const LOT_DIAS = 3;
/** Minimum pause in seconds after a card has closed, before the next one. */
const MIN_CARD_PAUSE = 2;

/** State of the card that warns of an overcrowded animal house. */
const LOT = {
  /** id of the house that the next card is about; 0 if there is none */
  nextHouseId: 0,
  /** id of the house that the visible card is about; 0 if no card is visible */
  shownHouseId: 0,
  /** seconds for which the card will still be shown */
  timeLeft: 0,
  /** seconds until another card may be shown */
  pauseLeft: 0,
};

const crowdingCard = createHudCard('lotCard');

const houseIdsSchema = orDefault(listSkippingInvalid(integer(1)), []);
const daySchema = v.optional(orDefault(integer(), 0));

/** At dawn, chooses an overcrowded house for which the player hasn't seen a card yet. */
criaDawn.after(() => {
  if (multiplayerRole() === 'guest') return;
  const warnedHouseIds = v.parse(houseIdsSchema, profile.lotVisto);
  const lastShownDay = v.parse(daySchema, profile.lotDia);
  const crowdedHouses = buildings.filter(lotadoDe);
  const isCardDue =
    lastShownDay === undefined || game.day - lastShownDay >= LOT_DIAS || game.day < lastShownDay;
  LOT.nextHouseId =
    (isCardDue && crowdedHouses.find(({ id }) => !warnedHouseIds.includes(id))?.id) || 0;
  profile.lotVisto = warnedHouseIds.filter((id) => crowdedHouses.some((b) => b.id === id));
});

/** Closes the card about an overcrowded house. */
function lotFecha(): void {
  crowdingCard.hide();
  setFields(LOT, { shownHouseId: 0, pauseLeft: MIN_CARD_PAUSE });
}

/** Returns a handler that closes the card and then calls `action`. */
const closeAndRun = (action: () => unknown) => () => {
  lotFecha();
  action();
};

/** Shows the card about an overcrowded house. */
function lotMostra(building: Building): void {
  const crowding = lotadoDe(building);
  if (!crowding) return;
  const typeName = BUILDS[building.type]?.name ?? '';
  const { id, type } = building;
  const genderEnding = articleOf(typeName);
  const wordForAnother = lotOutro(building);
  const hasSlaughterhouse = lotTemAbate();
  const surplusCount = crowding.adultCount - crowding.cap;
  const surplusText =
    surplusCount > 1 ? `os ${surplusCount} de sobra não produzem` : '1 está sobrando e não produz';
  setFields(LOT, { shownHouseId: id, timeLeft: LOT_AVISO_S });
  setFields(profile, { lotVisto: [...(profile.lotVisto ?? []), id], lotDia: game.day });
  crowdingCard.show({
    ribbon: html`${warningSign()}LOTAD${genderEnding.toUpperCase()}`,
    icon: `b_${type}`,
    title: `${criaLarNome(building)} lotad${genderEnding}!`,
    text: html`
      ${crowding.adultCount} adultos para ${crowding.cap} lugares: ${surplusText}. Faça ${wordForAnother} ${typeName.toLowerCase()} ou
      ${hasSlaughterhouse ? 'leve alguns para o abatedouro' : 'venda alguns'}.
    `,
    buttons: html`
      <button class="btn" @click=${closeAndRun(() => openBuildTab('animais'))}>${ico('martelo')}Construir ${wordForAnother}</button>
      <button class="btn plain" @click=${closeAndRun(() => (lotTemAbate() ? abateOpen() : criaOpen(id)))}>
        ${hasSlaughterhouse ? html`${ico('b_abatedouro')}Abatedouro` : html`${ico('moeda')}Vender`}
      </button>
    `,
    offerSeconds: LOT_AVISO_S,
    onClose: lotFecha,
  });
}

FRAME_STEPS.lotado = (dt) => {
  if (LOT.shownHouseId) {
    LOT.timeLeft -= dt;
    if (LOT.timeLeft <= 0) lotFecha();
    return;
  }
  LOT.pauseLeft = Math.max(0, LOT.pauseLeft - dt);
  if (!LOT.nextHouseId || LOT.pauseLeft || inside.isAwayFromFarm || multiplayerRole() === 'guest')
    return;
  if (!isMessageAreaFree('saysLow')) return;
  const building = isNight() ? undefined : findBuilding(LOT.nextHouseId);
  LOT.nextHouseId = 0;
  if (building) lotMostra(building);
};

onLeaveFarm(() => {
  crowdingCard.hide();
  setFields(LOT, { nextHouseId: 0, shownHouseId: 0, pauseLeft: 0 });
});

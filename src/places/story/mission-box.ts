import './mission-box.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { $, setHidden } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { fmtTime } from '../../engine/core/texts';
import { onLeaveFarm } from '../../engine/core/timers';
import { sfx } from '../../engine/sound/sfx';
import { currentDestination, showWay } from '../../farm/building/placing';
import { actingGuest } from '../../farm/deed';
import { movePlayerTo } from '../../farm/doors';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import '../../shell/hud'; // the mission box hangs in the HUD's upper left corner
import {
  campPendente,
  dicaFalta,
  type MissionPlacard,
  missaoPasso,
  missaoPlaca,
  missionChanged,
  playerMissions,
} from './mission';

/** The column below the player's name plate that holds the mission box. */
export const missionColumn = document.createElement('div');
missionColumn.id = 'trilha';
missionColumn.addEventListener('click', ({ target }) => {
  if (target instanceof Element) target.closest('button')?.blur(); // gives the keyboard back to the game
});
$('hud')?.append(missionColumn);

/** The mission box: shows a mission that somebody offers. The running one has a card in the mission tracker. */
export const missaoBox = document.createElement('div');
missaoBox.id = 'missaoBox';
missaoBox.className = 'at-home nova';
missaoBox.hidden = true;
missionColumn.append(missaoBox);

const boxState = {
  /** text of the offer that the box shows */
  text: '',
  /** new offers start folded */
  isExpanded: false,
  /** text of the offer that the player has last read */
  readText: '',
};

function setExpanded(isExpanded: boolean) {
  boxState.isExpanded = isExpanded;
  sfx.pickup();
  missaoRender();
}

/** The last destination on the map that a mission has set. */
let missionDestination: Pos | null = null;
function showWayForMission(destination: Pos, label = 'Missão') {
  showWay(destination, label);
  missionDestination = currentDestination();
}

/** True if the map shows the way to a destination that the player has chosen. */
function hasChosenDestination(): boolean {
  const goal = currentDestination();
  return goal !== null && goal !== missionDestination;
}

/** Minimum and maximum distance, in metres, between a hint's marker and the secret place. */
const HINT_OFFSET_RANGE = [5, 10] as const;

/** Marks the current step's destination on the map, or a point near it if the player has to find the place. */
export function markMissionDestination(): void {
  const placard = missaoPlaca();
  if (!placard?.destination || inside.inMine) return;
  const { destination, label, isDestinationSecret } = placard;
  if (!isDestinationSecret) {
    showWayForMission(destination, label);
    toast(`${currentDestination() ? 'Marquei no mapa' : 'Você chegou'}: ${label ?? 'destino'}.`);
    return;
  }
  const secondsLeft = dicaFalta();
  if (secondsLeft > 0) {
    toast(`Procure mais um pouco… a dica libera em ${fmtTime(secondsLeft)}.`);
    return;
  }
  const angle = randomBetween(0, 2 * Math.PI);
  const distance = randomBetween(...HINT_OFFSET_RANGE);
  showWayForMission(
    {
      x: destination.x + distance * Math.cos(angle),
      z: destination.z + distance * Math.sin(angle),
    },
    'Por aqui, em algum lugar',
  );
  toast('Dica: é por perto dessa marca. Procure em volta!');
}

const foldedBox = () => html`
  <button class="mb-ico" aria-expanded="false" aria-label="Nova missão" title="Nova missão" @click=${() => setExpanded(true)}>
    <b>!</b>${boxState.text === boxState.readText ? nothing : html`<i class="news">1</i>`}
  </button>
`;

const expandedBox = () => html`
  <button class="mb-text" @click=${markMissionDestination}><b>Nova missão</b><span>${boxState.text}</span></button>
  <button class="mb-min" aria-expanded="true" aria-label="Recolher" title="Recolher" @click=${() => setExpanded(false)}>
    –
  </button>
`;

const findOffer = () => (playerMissions.missao ? null : campPendente());

/** Redraws the mission box. */
export const missaoRender = hook((): void => {
  const offer = findOffer();
  setHidden(missaoBox, !offer || game.state !== 'playing');
  // the next offer starts folded and unread, even if its text is the same
  if (playerMissions.missao) setFields(boxState, { text: '', readText: '' });
  if (!offer) return;
  const { text, destination } = offer;
  if (text !== boxState.text) setFields(boxState, { text, isExpanded: false });
  if (boxState.isExpanded) boxState.readText = text;
  missaoBox.classList.toggle('go', !!destination);
  render(boxState.isExpanded ? expandedBox() : foldedBox(), missaoBox);
});

// --- the way on the map ---

/** True if the map shows the way to the placard's destination by itself, before the player asks for it. */
const isDestinationShown = (
  placard: MissionPlacard | null,
): placard is MissionPlacard & { destination: Pos } =>
  !!placard?.destination && !placard.isDestinationSecret && !placard.areItemsMissing;

/** Returns the current step and the name of its destination, which is empty if the map doesn't show the way there. */
function currentStep() {
  const { missao: mission } = playerMissions;
  const placard = missaoPasso();
  return {
    step: mission ? `${mission.id} ${mission.step}` : '',
    destinationName: isDestinationShown(placard) ? placard.label : '',
  };
}

/** The step for which the map last showed the way; null until the first time on this farm. */
let stepShownOnMap: ReturnType<typeof currentStep> | null = null;
onLeaveFarm(() => {
  stepShownOnMap = null;
  missaoBox.hidden = true;
});

missionChanged.answer(() => {
  if (actingGuest() !== undefined) return; // a guest's mission: the guest's own device shows it
  const previousStep = stepShownOnMap;
  stepShownOnMap = currentStep();
  missaoRender();
  // in the same step, the map keeps showing the way to the destination that the player has chosen
  if (stepShownOnMap.step === previousStep?.step && hasChosenDestination()) return;
  const placard = missaoPasso();
  if (!isDestinationShown(placard)) showWay(null);
  else if (!inside.inMine) showWayForMission(placard.destination, placard.label);
});

movePlayerTo.wrap((inner) => (place, ...options) => {
  const wasAway = inside.inMine;
  inner(place, ...options);
  if (place || !wasAway || game.state !== 'playing') return;
  // back on the farm: show the way again
  const placard = missaoPlaca();
  if (isDestinationShown(placard) && !hasChosenDestination())
    showWayForMission(placard.destination, placard.label);
  missaoRender();
});

/**
 * Seconds between two updates of the mission box. As many as for the mission tracker, so that its card replaces an offer
 * at once.
 */
const UPDATE_INTERVAL = 0.25;
FRAME_STEPS.missões = everySeconds(UPDATE_INTERVAL, () => {
  const newStep = currentStep();
  if (!stepShownOnMap && game.state === 'playing') {
    stepShownOnMap = newStep;
    if (newStep.step && !currentDestination()) missionChanged(); // the farm was just loaded: show the way again
  }
  // the host has moved the mission on, or the player's goods have changed
  if (
    stepShownOnMap &&
    (stepShownOnMap.step !== newStep.step ||
      stepShownOnMap.destinationName !== newStep.destinationName)
  )
    missionChanged();
  if (findOffer() || !missaoBox.hidden) missaoRender();
});

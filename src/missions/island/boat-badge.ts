import './boat-badge.css';
import { game } from '../../engine/core/game';
import { $, setHidden, view } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { edgeArrowPosition, isOnScreen, toScreen } from '../../engine/core/stage';
import { findSpot, type Spot } from '../../engine/world/spots';
import { distanceToPlayer, inside } from '../../farm/player';
import { canSailToPort } from '../../places/neighbours/tonico';
import { offsetToAvoidOverlap } from '../../shell/label-placement';

// A badge over the boat of the current place says where that boat goes. If the boat is off screen, the badge stays at
// the edge of the screen and an arrow points towards the boat.

/** Icon of the boat: a red hull with a white sail. */
const BARCO_SVG = `
  <svg viewBox="0 0 32 32" aria-hidden="true">
    <path d="M15 4v18" stroke="#6b4426" stroke-width="2.4" stroke-linecap="round"/>
    <path d="M17.4 5.5c5 4 7.6 9 7.8 14h-7.8z" fill="#fff" stroke="#3a2a1c" stroke-width="1.6" stroke-linejoin="round"/>
    <path d="M12.8 9.5c-3 3-4.8 6.4-5.3 10h5.3z" fill="#f3e3c0" stroke="#3a2a1c" stroke-width="1.6" stroke-linejoin="round"/>
    <path d="M3 21.5h26c-1 4.6-4 7-8 7H11c-4 0-7-2.4-8-7z" fill="#d2493f" stroke="#3a2a1c" stroke-width="1.6" stroke-linejoin="round"/>
  </svg>`;

/** Captions of the boats outside the farm, by the id of their spot. */
const BOAT_CAPTIONS: Record<string, string> = {
  barco_volta: 'Voltar para a fazenda',
  ilha_barco: 'Ir à ilha',
  ilha_volta: 'Voltar para a fazenda',
};

/** Position of the boat itself, which lies beside the spot from which it is used. */
const boatPosition = (spot: Spot): Pos => spot.body?.position ?? spot;

/** Returns the boat of the place where the player is, and the badge's caption. */
export function barcoAqui(): { position: Pos; caption: string } | null {
  if (!inside.isAwayFromFarm) {
    const spot = findSpot('barco');
    return spot
      ? {
          position: boatPosition(spot),
          caption: canSailToPort() ? 'Ir ao porto' : 'Barco do Tonico',
        }
      : null;
  }
  const spot = inside.place?.getSpots().find(({ id }) => Object.hasOwn(BOAT_CAPTIONS, id));
  return spot ? { position: boatPosition(spot), caption: BOAT_CAPTIONS[spot.id] ?? '' } : null;
}

const boatBadge = document.createElement('div');
boatBadge.className = 'boat-badge';
boatBadge.hidden = true;
boatBadge.innerHTML = `<i></i>${BARCO_SVG}<b></b>`;
const captionElement = boatBadge.querySelector('b');

/** The badge is hidden if the player is nearer to the boat than this, in metres. */
const MIN_BOAT_DISTANCE = 1.2;
/** The badge is hidden if the player is farther from the boat than this, in metres. */
const MAX_BOAT_DISTANCE = 30;
/** Height of the badge above the water, in metres. */
const BADGE_HEIGHT = 2.6;
/** Minimum distance of the badge's centre from the left and right edges of the screen, in pixels. */
const SIDE_MARGIN = 90;
/** Minimum distance of the badge's centre from the top and bottom edges of the screen, in pixels. */
const TOP_BOTTOM_MARGIN = 90;
/** Space that the arrow needs on each side of the badge, in pixels. */
const ARROW_SPACE = 24;

/** Size of the badge with its caption, in pixels. */
const badgeSize = {
  /** Half the width. Measured only when the caption changes. */
  halfWidth: 0,
  /** Height including the tail that points down at the boat. */
  height: 46,
};
/** Below this screen height, in pixels, a badge at the edge shows only the icon: a caption would reach the middle. */
const LOW_SCREEN_HEIGHT = 560;
/** Half the width of a badge without caption, in pixels. */
const ICON_HALF_WIDTH = 21;
/** Half the badge's height without its tail, in pixels. */
const BADGE_HALF_HEIGHT = 19;
/** Distance between the badge's border and the centre of the arrow, in pixels. */
const ARROW_OFFSET = 12;

/** Runs in each frame. Shows the badge over the boat or at the edge of the screen, or hides it. */
export function barcoMkFrame(): void {
  const boat = game.state === 'playing' ? barcoAqui() : null;
  const distance = boat ? distanceToPlayer(boat.position) : 0;
  setHidden(boatBadge, !boat || distance < MIN_BOAT_DISTANCE || distance > MAX_BOAT_DISTANCE);
  if (!boat || boatBadge.hidden) return;
  if (!boatBadge.isConnected) $('floaters')?.append(boatBadge);
  // The caption is also stored in `data-says`, to notice when it changes. The text itself can't be compared, because a
  // browser that translates the page replaces it.
  if (captionElement && captionElement.dataset.says !== boat.caption) {
    captionElement.textContent = captionElement.dataset.says = boat.caption;
    boatBadge.classList.remove('bare');
    badgeSize.halfWidth = boatBadge.offsetWidth / 2;
  }

  const screenPos = toScreen(boat.position.x, BADGE_HEIGHT, boat.position.z);
  const isOffScreen = !isOnScreen(screenPos) || screenPos.y < badgeSize.height;
  const { x, y, angle } = isOffScreen
    ? edgeArrowPosition(screenPos, SIDE_MARGIN, TOP_BOTTOM_MARGIN)
    : { ...screenPos, angle: 0 };
  const isIconOnly = isOffScreen && view.height < LOW_SCREEN_HEIGHT;
  boatBadge.classList.toggle('bare', isIconOnly);
  // The area that must not overlap other labels. It includes the arrow if the boat is off screen, else the badge's
  // tail.
  const { height } = badgeSize;
  const halfWidth = isIconOnly ? ICON_HALF_WIDTH : badgeSize.halfWidth;
  const halfCoveredWidth = halfWidth + ARROW_SPACE;
  const halfCoveredHeight = BADGE_HALF_HEIGHT + ARROW_SPACE;
  const coveredArea = isOffScreen
    ? {
        left: x - halfCoveredWidth,
        right: x + halfCoveredWidth,
        top: y - halfCoveredHeight,
        bottom: y + halfCoveredHeight,
      }
    : { left: x - halfWidth, right: x + halfWidth, top: y - height, bottom: y };
  const offset = offsetToAvoidOverlap('barco', coveredArea);
  boatBadge.style.visibility = offset.hasNoRoom ? 'hidden' : '';
  boatBadge.classList.toggle('edge', isOffScreen);
  if (isOffScreen) {
    // distance from the badge's centre to the arrow's, which points at the boat from just outside the badge
    const arrowDistance = Math.min(
      (halfWidth + ARROW_OFFSET) / Math.abs(Math.cos(angle)),
      (BADGE_HALF_HEIGHT + ARROW_OFFSET) / Math.abs(Math.sin(angle)),
    );
    boatBadge.style.setProperty('--way', `${angle}rad`);
    boatBadge.style.setProperty('--out', `${arrowDistance}px`);
  }
  const bobOffset =
    isOffScreen || view.prefersReducedMotion ? 0 : 4 * Math.sin(performance.now() / 260);
  boatBadge.style.transform = `translate(${x + offset.x}px, ${y + offset.y + bobOffset}px) translate(-50%, ${isOffScreen ? -50 : -100}%)`;
}

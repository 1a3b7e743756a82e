import { hook } from '../../engine/core/hook';
import { clampWorld } from '../../engine/world/sea';
import { resolveObstacles } from '../../engine/world/solid';
import { inside, player } from '../../farm/player';
import { snapCamera } from '../../shell/camera';
import { readPosition, type SavedGame } from '../../shell/save-file';

const HOUSE = 1;
const INNER_WORLD = 2;

/** The id under which this player's place is kept; an account's in a shared farm. */
export const myPosId = hook((): string => 'me');

/** Takes the player back into the house or the inner world; false when that place isn't there. */
export const goInside = hook((_where: 'house' | 'inner', _area: number): boolean => false);

/** Takes the player one step out: before the door of the house, or of the place that he is in. */
export const stepOutside = hook((): void => {});

/** The area of the inner world in which the player is. */
export const innerArea = hook((): number => 0);

type Position = NonNullable<ReturnType<typeof readPosition>>;

/** The place inside to which the player returns once play has begun. */
let pending: Position | null = null;

const cut = (n: number) => Math.round(n * 100) / 100;

/** Where each player stands; alone that is only this one. */
export function savePositions(): Record<string, number[]> {
  const { indoors, inMine } = inside;
  const out = indoors ? player.outPos : player.pos;
  const where = inMine ? INNER_WORLD : indoors ? HOUSE : 0;
  const [ix, iz] = indoors ? [player.pos.x, player.pos.z] : [0, 0];
  const position = [out.x, out.z, player.yaw, where, ix, iz, inMine ? innerArea() : 0];
  return { [myPosId()]: position.map(cut) };
}

export function restorePosition(saved: SavedGame | null): void {
  pending = null;
  const position = readPosition(saved?.ppos?.[myPosId()]);
  if (!position) return;
  player.pos.set(position.x, 0, position.z);
  resolveObstacles(player.pos, 0.45); // something may have been built there meanwhile
  clampWorld(player.pos);
  player.yaw = player.targetYaw = position.yaw;
  if (position.where) pending = position;
  snapCamera();
}

/** Goes on inside, if that is where the player stopped. Needs the game to be in play. */
export function restoreIndoors(): void {
  const position = pending;
  pending = null;
  if (!position || !goInside(position.where === HOUSE ? 'house' : 'inner', position.area)) return;
  // the inner world lies beyond x 250; a place before that is from before it had its own ground
  if (position.where === INNER_WORLD && position.ix <= 250) return;
  player.pos.set(position.ix, 0, position.iz);
  snapCamera();
}

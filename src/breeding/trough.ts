import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { animals, livingIn } from '../farm/animals/animals';
import { useAnimal } from '../farm/animals/collecting';
import { troughSub } from '../farm/building/pen';
import { buildingOf } from '../farm/buildings';
import { SPOT_KINDS, spotKind, useSpot } from '../farm/use';
import { acting } from '../online/coop/acting';

/** Opens the panel of an animal house; false if it didn't open. */
export const criaOpen = hook((_id: number): boolean => false);

/** Seconds after taking a product in which another click does nothing: children often click twice. */
const TWICE = 1;
/** Game time at which the player last took a product. */
let tookAt = Number.NEGATIVE_INFINITY;

/** True if a click is dealt with: it opened the house's panel, or came too soon after the player took a product. */
const answers = (id: number) => game.time - tookAt < TWICE || criaOpen(id);

/** Returns the house of a spot, if that is a full trough. */
function fedHouse(id: string) {
  const { ref } = spotKind(id);
  const b = id.startsWith('cocho:') ? buildingOf(Number(ref)) : undefined;
  return b?.fed ? b : undefined;
}

// Each player opens the panel on their own device: what the host does for a guest opens nothing.
useSpot.wrap((inner) => (id) => {
  const b = acting.who ? undefined : fedHouse(id);
  if (!b || !livingIn(b) || !answers(b.id)) inner(id);
});

useAnimal.wrap((inner) => (given) => {
  const a = animals[given.n];
  if (!a || acting.who) return inner(given);
  if (a.ready) tookAt = game.time;
  const asks = !a.ready && a.home && game.state === 'playing';
  return asks && answers(a.home) ? false : inner(given);
});

if (SPOT_KINDS.cocho) {
  SPOT_KINDS.cocho.verbNow = (ref) => (fedHouse(`cocho:${ref}`) ? 'Criação' : undefined);
}

troughSub.wrap(
  (inner) => (b) =>
    b.fed ? 'Cocho cheio · toque para ver a criação (sexo, cria, vender)' : inner(b),
);

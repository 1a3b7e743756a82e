import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { animals, livingIn } from '../farm/animals/animals';
import { useAnimal } from '../farm/animals/collecting';
import { troughSub } from '../farm/building/pen';
import { buildingOf } from '../farm/buildings';
import { SPOT_KINDS, spotKind, useSpot } from '../farm/use';
import { acting } from '../online/coop/acting';

/** Opens the panel of an animal house; false when it didn't open. */
export const criaOpen = hook((_id: number): boolean => false);

/** The house of a trough that has been filled. */
function fedHouse(id: string) {
  const { ref } = spotKind(id);
  const b = id.startsWith('cocho:') ? buildingOf(Number(ref)) : undefined;
  return b?.fed ? b : undefined;
}

// Each player opens it on his own device: what the host does for a guest opens nothing.
useSpot.wrap((inner) => (id) => {
  const b = acting.who ? undefined : fedHouse(id);
  if (!b || !livingIn(b) || !criaOpen(b.id)) inner(id);
});

useAnimal.wrap((inner) => (given) => {
  const a = animals[given.n];
  const asks = a && !a.ready && a.home && !acting.who && game.state === 'playing';
  return asks && criaOpen(a.home) ? false : inner(given);
});

if (SPOT_KINDS.cocho) {
  SPOT_KINDS.cocho.verbNow = (ref) => (fedHouse(`cocho:${ref}`) ? 'Criação' : undefined);
}

troughSub.wrap(
  (inner) => (b) =>
    b.fed ? 'Cocho cheio · toque para ver a criação (sexo, cria, vender)' : inner(b),
);

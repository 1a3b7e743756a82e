import { setFields } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { onImpact } from '../../farm/actions';
import { type Animal, homeOf } from '../../farm/animals/animals';
import { collectAnimal } from '../../farm/animals/collecting';
import { bag } from '../../farm/bag';
import { runDeed } from '../../farm/deed';
import { reportVisitorHelp } from '../../farm/help';
import { toast } from '../../farm/page';
import { fishPull } from '../../production/fishing/fishing';
import { isRunningAsOwner } from '../visit/own-farm';
import { visita } from '../visit/state';
import { AJUDA, ajManda, ajNick, ajPonto } from './help';

// Visitors cut trees, break rocks, harvest, collect and fish by the farm's own rules, and wear out their own tools. The
// yield goes to the owner.

/** True while the visitor acts; false while the game simulates the owner's farm, such as the work of its workers. */
const isHelping = () => visita.on && !isRunningAsOwner();

const yieldState = {
  /** true while an action runs whose yield goes to the owner */
  isForOwner: false,
  /** reports to the owner that wait until the visitor's own goods are back in `bag` */
  pendingReports: [] as (() => void)[],
};
// Texts about gains begin with "+". For the owner's, "+2 milhos (adubo)" becomes "+2 milhos para Ana", and
// "+1 Lambari · Novo!" becomes "+1 lambari para Ana".
floatText.wrap((inner) => (position, text, cssClass, duration) => {
  const isOwnersGain = yieldState.isForOwner && text.startsWith('+');
  inner(
    position,
    isOwnersGain ? `${text.replace(/ [·(].*/, '').toLowerCase()} para ${ajNick()}` : text,
    cssClass,
    duration,
  );
});

/** Runs an action whose yield goes to the owner: the visitor's backpack stays as it was. */
function runForOwner(work: () => void): void {
  if (yieldState.isForOwner) {
    work();
    return;
  }
  const { wood, racao, inv, seeds } = bag;
  setFields(bag, { inv: { ...inv }, seeds: { ...seeds } });
  yieldState.isForOwner = true;
  try {
    work();
  } finally {
    yieldState.isForOwner = false;
    setFields(bag, { wood, racao, inv, seeds });
  }
  for (const report of yieldState.pendingReports.splice(0)) report();
}

// The owner gets the goods from all that a visitor does. Some of it happens only when the tool hits, such as felling a
// tree, so `onImpact` is wrapped, too.
const wrapForOwner = (work: () => void) => (isHelping() ? () => runForOwner(work) : work);
runDeed.wrap((inner) => (run) => inner(wrapForOwner(run)));
onImpact.wrap((inner) => (onHit) => inner(wrapForOwner(onHit)));

reportVisitorHelp.answer(({ kind: helpKind }, key, detail) => {
  if (!isHelping()) return;
  const report = () => {
    ajManda(helpKind, `${key}`, detail);
    ajPonto(1);
  };
  if (yieldState.isForOwner) yieldState.pendingReports.push(report);
  else report();
});

/**
 * False for a product that the animal only has because a visitor fed it: it doesn't exist on the owner's device yet.
 */
export function ajPodePegar(animal: Animal): boolean {
  const animalsWithEarlierProduct = AJUDA.animalsReadyBeforeFeeding.get(homeOf(animal)?.id ?? 0);
  return !animalsWithEarlierProduct || animalsWithEarlierProduct.has(animal);
}

collectAnimal.wrap((inner) => (animal) => {
  if (!isHelping() || (animal.ready && ajPodePegar(animal))) inner(animal);
  else if (!animal.ready) toast('Esse bicho ainda não tem nada para pegar.');
  else toast(`Esse produto veio da ração da ajuda: fica para ${ajNick()} pegar.`);
});

fishPull.wrap((inner) => () => wrapForOwner(inner)());

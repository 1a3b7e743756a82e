import { set } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { onImpact } from '../../farm/actions';
import { type Animal, homeOf } from '../../farm/animals/animals';
import { collectAnimal } from '../../farm/animals/collecting';
import { bag } from '../../farm/bag';
import { runDeed } from '../../farm/deed';
import { helped } from '../../farm/help';
import { toast } from '../../farm/page';
import { fish, fishPull } from '../../production/fishing/fishing';
import { profile } from '../../shell/profile/profile';
import { isOwnersTurn } from '../visit/home';
import { visita } from '../visit/state';
import { AJUDA, ajManda, ajNick, ajPonto } from './help';

// Visitors cut trees, break rocks, harvest, collect and fish by the farm's own rules, and wear out their own tools. The
// yield goes to the owner.

/** True while the visitor acts; false while the owner's helpers work. */
const isHelping = () => visita.on && !isOwnersTurn();

const yieldState = {
  owners: false,
  /** reports to the owner that wait until the visitor's own goods are back in `bag` */
  tell: [] as (() => void)[],
};
floatText.wrap((inner) => (at, text, cls, life) => {
  const isOwnersGain = yieldState.owners && text.startsWith('+');
  inner(at, isOwnersGain ? `${text.replace(/ [·(].*/, '')} para ${ajNick()}` : text, cls, life);
});

/** Runs something without changing the visitor's backpack and statistics. */
function runForOwner(work: () => void): void {
  if (yieldState.owners) {
    work();
    return;
  }
  const { wood, racao, inv, seeds } = bag;
  const { stats } = profile;
  set(bag, { inv: { ...inv }, seeds: { ...seeds } });
  profile.stats = { ...stats };
  yieldState.owners = true;
  try {
    work();
  } finally {
    yieldState.owners = false;
    set(bag, { wood, racao, inv, seeds });
    profile.stats = stats;
  }
  for (const tell of yieldState.tell.splice(0)) tell();
}

// applies to the visitor's actions, and to what their tools do on impact
const wrapForOwner = (work: () => void) => (isHelping() ? () => runForOwner(work) : work);
runDeed.wrap((inner) => (run) => inner(wrapForOwner(run)));
onImpact.wrap((inner) => (lands) => inner(wrapForOwner(lands)));

helped.answer(({ kind }, key, detail) => {
  if (!isHelping()) return;
  const tell = () => {
    ajManda(kind, `${key}`, detail);
    ajPonto(1);
  };
  if (yieldState.owners) yieldState.tell.push(tell);
  else tell();
});

/**
 * False for a product that the animal only has because a visitor fed it: it doesn't exist on the owner's device yet.
 */
export function ajPodePegar(a: Animal): boolean {
  const before = AJUDA.cochos.get(homeOf(a)?.id ?? 0);
  return !before || before.has(a);
}

collectAnimal.wrap((inner) => (a) => {
  if (!isHelping() || (a.ready && ajPodePegar(a))) inner(a);
  else if (!a.ready) toast('Esse bicho ainda não tem nada para pegar.');
  else toast(`Esse produto veio da ração da ajuda: fica para ${ajNick()} pegar.`);
});

fishPull.wrap((inner) => () => {
  const { kind, st } = fish;
  if (!isHelping() || st !== 'bite' || !kind) return inner();
  runForOwner(inner);
  const seen = `peixe_${kind}` as const;
  // the visitor caught it with their own rod, so it counts as known
  profile.stats[seen] = (profile.stats[seen] ?? 0) + 1;
});

import { set } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { onImpact } from '../../farm/actions';
import { type Animal, homeOf } from '../../farm/animals/animals';
import { collectAnimal } from '../../farm/animals/collecting';
import { bag } from '../../farm/bag';
import { carryOut } from '../../farm/deed';
import { helped } from '../../farm/help';
import { toast } from '../../farm/page';
import { fish, fishPull } from '../../production/fishing/fishing';
import { profile } from '../../shell/profile/profile';
import { ownersTurn } from '../visit/home';
import { visita } from '../visit/state';
import { AJUDA, ajManda, ajNick, ajPonto } from './help';

// A visitor fells, breaks, harvests, collects and fishes by the farm's own rules, and wears his own
// tools. What comes of it is the owner's.

/** The visitor works, and no helper of the owner's. */
const helping = () => visita.on && !ownersTurn();

const gain = {
  owners: false,
  /** help that is told as soon as the visitor has his own things in hand again */
  tell: [] as (() => void)[],
};
floatText.wrap((inner) => (at, text, cls, life) => {
  const told = gain.owners && text.startsWith('+');
  inner(at, told ? `${text.replace(/ [·(].*/, '')} para ${ajNick()}` : text, cls, life);
});

/** Does something of which the visitor's backpack and his record of deeds learn nothing. */
function forOwner(work: () => void): void {
  if (gain.owners) {
    work();
    return;
  }
  const { wood, racao, inv, seeds } = bag;
  const { stats } = profile;
  set(bag, { inv: { ...inv }, seeds: { ...seeds } });
  profile.stats = { ...stats };
  gain.owners = true;
  try {
    work();
  } finally {
    gain.owners = false;
    set(bag, { wood, racao, inv, seeds });
    profile.stats = stats;
  }
  for (const tell of gain.tell.splice(0)) tell();
}

// his deeds, and what his tools do when they land
const his = (work: () => void) => (helping() ? () => forOwner(work) : work);
carryOut.wrap((inner) => (run) => inner(his(run)));
onImpact.wrap((inner) => (lands) => inner(his(lands)));

helped.answer(({ kind }, key, detail) => {
  if (!helping()) return;
  const tell = () => {
    ajManda(kind, `${key}`, detail);
    ajPonto(1);
  };
  if (gain.owners) gain.tell.push(tell);
  else tell();
});

/** What an animal gives only because a visitor has fed it is there on this screen alone. */
export function ajPodePegar(a: Animal): boolean {
  const before = AJUDA.cochos.get(homeOf(a)?.id ?? 0);
  return !before || before.has(a);
}

collectAnimal.wrap((inner) => (a) => {
  if (!helping() || (a.ready && ajPodePegar(a))) inner(a);
  else if (!a.ready) toast('Esse bicho ainda não tem nada para pegar.');
  else toast(`Esse produto veio da ração da ajuda: fica para ${ajNick()} pegar.`);
});

fishPull.wrap((inner) => () => {
  const { kind, st } = fish;
  if (!helping() || st !== 'bite' || !kind) return inner();
  forOwner(inner);
  const seen = `peixe_${kind}` as const;
  profile.stats[seen] = (profile.stats[seen] ?? 0) + 1; // he has had it on his own rod
});

import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { STEPS } from '../../engine/core/steps';
import { bag } from '../../farm/bag';
import { toPlayer } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { AREA, type Ground, inWorld } from '../../places/inner/areas';
import { exitMine, hereArea } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { dollWaits, placeDoll } from '../../places/scenery/tonico';
import { byFigureThere } from '../../places/speech/lines';
import { falaSay, inTalk } from '../../places/speech/say';
import { doorOf, VALE_PRACA, VALE_T } from '../shape';
import { LINO, VALE_MORADORES, VV } from './residents';
import { takeUp, works } from './work';

/** Adds the residents, the board and the way out to the valley's scenery. */
export function valeVilaMonta({ group, obs, spots }: Ground, a: number): void {
  VV.npcs = VALE_MORADORES.map(({ name, papel, voz, casa, loja, look }, i) => {
    const { x: lx, z: lz, yaw } = doorOf(casa);
    const doll = placeDoll(group, look, lx, lz, yaw);
    const at = inWorld(a, lx, lz);
    obs.push({ ...at, r: 0.5 });
    const sub = `${papel} · ${loja ? 'vender e conversar' : 'conversar'}`;
    spots.push({ id: `vnpc:${i}`, ...at, r: 1.7, label: name, sub });
    const talker = {
      voz,
      nome: name,
      headY: 2.7,
      rig: doll,
      at: () => at,
      seen: byFigureThere(doll.root),
    };
    const resident = Object.assign(doll, { talker, busy: 1 });
    takeUp(resident, i);
    return resident;
  });
  spots.push(
    {
      id: 'vquadro',
      ...inWorld(a, VALE_PRACA.x, VALE_PRACA.z + 1.3),
      r: 1.6,
      label: 'Quadro da vila',
      sub: 'Missões e pedidos',
    },
    {
      id: 'vsaida',
      ...inWorld(a, VALE_T.x, VALE_T.z1 - 0.6),
      r: 1.5,
      label: 'Voltar para a fazenda',
      sub: 'Pelo túnel da montanha',
    },
  );
}
SPOT_KINDS.vsaida = { use: exitMine, verb: 'Sair', leaves: true, ring: true };

/** Distance in metres at which Lino calls the player. He calls once, and only before his first mission is done. */
const CALLS = 16;
let called = false;
whenLeaving(() => {
  called = false;
});

STEPS.vila = (dt) => {
  if (hereArea() !== AREA.vale) return;
  VV.npcs.forEach((npc, i) => {
    dollWaits(npc, dt);
    works(npc, i, dt);
  });
  const lino = VV.npcs[LINO];
  if (!lino || called || bag.vila.m || game.state !== 'playing' || falaGuest() || inTalk()) return;
  if (toPlayer(lino) > CALLS) return;
  called = true;
  falaSay(lino.talker, 'chama');
};
STEPS.vila.visit = 'home';

import { game } from '../../engine/core/game';
import { onLeaveFarm } from '../../engine/core/later';
import { STEPS } from '../../engine/core/steps';
import { bag } from '../../farm/bag';
import { distanceToPlayer } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { AREA, type Ground, toInnerWorld } from '../../places/inner/areas';
import { exitMine, hereArea } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { addCharacter, updateCharacter } from '../../places/scenery/tonico';
import { awayVisibilityCheck } from '../../places/speech/lines';
import { falaSay, isAnybodyTalking } from '../../places/speech/say';
import { doorPosition, VALE_PRACA, VALE_T } from '../shape';
import { LINO, VALE_MORADORES, VV } from './residents';
import { animateWork, giveTool } from './work';

/** Adds the residents, the board and the way out to the valley's scenery. */
export function valeVilaMonta({ group, obs, spots }: Ground, a: number): void {
  VV.npcs = VALE_MORADORES.map(({ name, papel, voz, casa, loja, look }, i) => {
    const { x: lx, z: lz, yaw } = doorPosition(casa);
    const doll = addCharacter(group, look, lx, lz, yaw);
    const at = toInnerWorld(a, lx, lz);
    obs.push({ ...at, r: 0.5 });
    const sub = `${papel} · ${loja ? 'vender e conversar' : 'conversar'}`;
    spots.push({ id: `vnpc:${i}`, ...at, r: 1.7, label: name, sub });
    const talker = {
      voz,
      nome: name,
      headY: 2.7,
      rig: doll,
      at: () => at,
      seen: awayVisibilityCheck(doll.root),
    };
    const resident = Object.assign(doll, { talker, busy: 1 });
    giveTool(resident, i);
    return resident;
  });
  spots.push(
    {
      id: 'vquadro',
      ...toInnerWorld(a, VALE_PRACA.x, VALE_PRACA.z + 1.3),
      r: 1.6,
      label: 'Quadro da vila',
      sub: 'Missões e pedidos',
    },
    {
      id: 'vsaida',
      ...toInnerWorld(a, VALE_T.x, VALE_T.z1 - 0.6),
      r: 1.5,
      label: 'Voltar para a fazenda',
      sub: 'Pelo túnel da montanha',
    },
  );
}
SPOT_KINDS.vsaida = { use: exitMine, verb: 'Sair', leaves: true, ring: true };

/** Distance in metres at which Lino calls the player. He calls once, and only before his first mission is done. */
const CALL_DISTANCE = 16;
let hasCalled = false;
onLeaveFarm(() => {
  hasCalled = false;
});

STEPS.vila = (dt) => {
  if (hereArea() !== AREA.vale) return;
  VV.npcs.forEach((npc, i) => {
    updateCharacter(npc, dt);
    animateWork(npc, i, dt);
  });
  const lino = VV.npcs[LINO];
  if (
    !lino ||
    hasCalled ||
    bag.vila.m ||
    game.state !== 'playing' ||
    falaGuest() ||
    isAnybodyTalking()
  )
    return;
  if (distanceToPlayer(lino) > CALL_DISTANCE) return;
  hasCalled = true;
  falaSay(lino.talker, 'chama');
};
STEPS.vila.visit = 'home';

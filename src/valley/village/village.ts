import { game } from '../../engine/core/game';
import { FRAME_STEPS } from '../../engine/core/steps';
import { onLeaveFarm } from '../../engine/core/timers';
import { bag } from '../../farm/bag';
import { distanceToPlayer } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { AREA, type AreaContents, areaToWorld } from '../../places/inner/areas';
import { currentAreaIndex, exitMine } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { addWaitingCharacter, updateWaitingCharacter } from '../../places/scenery/tonico';
import { makeAwayVisibilityCheck } from '../../places/speech/lines';
import { falaSay, isAnybodyTalking } from '../../places/speech/say';
import { residentPosition, VALE_PRACA, VALE_T } from '../shape';
import { LINO_INDEX, VALE_MORADORES, VV } from './residents';
import { animateWork, giveTool } from './work';

/** Adds the residents, and the spots where the player can read the notice board and leave the valley. */
export function valeVilaMonta({ group, obs, spots }: AreaContents, areaIndex: number): void {
  VV.residents = VALE_MORADORES.map(
    ({ name, occupation, voice, houseIndex, shopKey, look }, residentIndex) => {
      const { x: localX, z: localZ, yaw } = residentPosition(houseIndex);
      const character = addWaitingCharacter(group, look, localX, localZ, yaw);
      const position = areaToWorld(areaIndex, localX, localZ);
      obs.push({ ...position, radius: 0.5 });
      const hint = `${occupation} · ${shopKey ? 'vender e conversar' : 'conversar'}`;
      spots.push({ id: `vnpc:${residentIndex}`, ...position, radius: 1.7, label: name, hint });
      const speaker = {
        voice,
        name,
        bubbleY: 2.7,
        rig: character,
        getPosition: () => position,
        isVisible: makeAwayVisibilityCheck(character.root),
      };
      const resident = Object.assign(character, { speaker, workPoseWeight: 1 });
      giveTool(resident, residentIndex);
      return resident;
    },
  );
  spots.push(
    {
      id: 'vquadro',
      ...areaToWorld(areaIndex, VALE_PRACA.x, VALE_PRACA.z + 1.3),
      radius: 1.6,
      label: 'Quadro da vila',
      hint: 'Missões e pedidos',
    },
    {
      id: 'vsaida',
      ...areaToWorld(areaIndex, VALE_T.x, VALE_T.z1 - 0.6),
      radius: 1.5,
      label: 'Voltar para a fazenda',
      hint: 'Pelo túnel da montanha',
    },
  );
}
// the valley's exit ("saída")
SPOT_KINDS.vsaida = { use: exitMine, buttonLabel: 'Sair', isExit: true, hasGroundRing: true };

/** Distance in metres at which Lino calls the player. He calls once, and only before his first mission is done. */
const CALL_DISTANCE = 16;
let hasLinoCalled = false;
onLeaveFarm(() => {
  hasLinoCalled = false;
});

FRAME_STEPS.vila = (dt) => {
  if (currentAreaIndex() !== AREA.vale) return;
  VV.residents.forEach((resident, residentIndex) => {
    updateWaitingCharacter(resident, dt);
    animateWork(resident, residentIndex, dt);
  });
  const lino = VV.residents[LINO_INDEX];
  if (
    !lino ||
    hasLinoCalled ||
    bag.vila.m ||
    game.state !== 'playing' ||
    falaGuest() ||
    isAnybodyTalking()
  )
    return;
  if (distanceToPlayer(lino) > CALL_DISTANCE) return;
  hasLinoCalled = true;
  falaSay(lino.speaker, 'chama');
};

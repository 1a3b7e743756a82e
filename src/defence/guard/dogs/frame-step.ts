import { FRAME_STEPS } from '../../../engine/core/steps';
import { buildings } from '../../../farm/buildings';
import { multiplayerRole } from '../../../farm/deed';
import { caes, caoDa } from './dogs';
import { caoPose } from './figure';
import { caesEnvia, caesVisita } from './guests';
import { caoTick } from './life';

FRAME_STEPS.cachorros = (dt) => {
  if (multiplayerRole() === 'guest') caesVisita(dt);
  else for (const dog of [...caes]) caoTick(dog, dt);
  for (const dog of caes) caoPose(dog, dt);
  // a dog's bowl is full if the dog has eaten today
  for (const building of buildings)
    if (building.bowlFood) building.bowlFood.visible = !!caoDa(building)?.mealKind;
  caesEnvia();
};

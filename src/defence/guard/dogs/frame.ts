import { set } from '../../../engine/core/set';
import { STEPS } from '../../../engine/core/steps';
import { buildings } from '../../../farm/buildings';
import { netMode } from '../../../farm/deed';
import { caes, caoDa } from './dogs';
import { caoPose } from './figure';
import { caesEnvia, caesVisita } from './friends';
import { caoTick } from './life';

STEPS.cachorros = (dt) => {
  if (netMode() === 'guest') caesVisita(dt);
  else for (const c of [...caes]) caoTick(c, dt);
  for (const c of caes) caoPose(c, dt);
  // a dog's bowl is full if the dog has eaten today
  for (const b of buildings) if (b.tigela) b.tigela.visible = !!caoDa(b)?.comeu;
  caesEnvia();
};
set(STEPS.cachorros, { visit: 'owner', waits: true });

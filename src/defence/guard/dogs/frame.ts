import { set } from '../../../engine/core/set';
import { STEPS } from '../../../engine/core/steps';
import { netMode } from '../../../farm/deed';
import { caes } from './dogs';
import { caoPose } from './figure';
import { caesEnvia, caesVisita } from './friends';
import { caoTick } from './life';

STEPS.cachorros = (dt) => {
  if (netMode() === 'guest') caesVisita(dt);
  else for (const c of [...caes]) caoTick(c, dt);
  for (const c of caes) caoPose(c, dt);
  caesEnvia();
};
set(STEPS.cachorros, { visit: 'owner', waits: true });

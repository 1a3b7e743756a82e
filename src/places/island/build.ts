import type { Ground } from '../inner/areas';
import type { Life } from '../scenery/life';

export function ilhaBuildIlha(_ground: Ground, _a: number): Life {
  return { light: () => {}, frame: () => {} };
}

import '../core/colours';
import { Color, MeshStandardMaterial } from 'three';

/** The window glass of every house; the lighting turns its glow up at night. */
export const houseGlow = new MeshStandardMaterial({
  color: 0xbfe3f2,
  emissive: 0xffc46b,
  emissiveIntensity: 0,
  toneMapped: false, // lamplight stays yellow for eyes that are used to the dark
  userData: { live: true },
});

/** The moonlight along the edges of haunts, which are dark in the dark; the lighting sets it. */
export const moonEdge = { value: new Color(0) };

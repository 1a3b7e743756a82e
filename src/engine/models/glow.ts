import '../core/colours';
import { Color, MeshStandardMaterial } from 'three';

/** The window glass of all houses; the lighting makes it glow at night. */
export const houseGlow = new MeshStandardMaterial({
  color: 0xbfe3f2,
  emissive: 0xffc46b,
  emissiveIntensity: 0,
  toneMapped: false, // has no effect at present: nothing is drawn with tone mapping
  userData: { live: true },
});

/** Colour of the rim light, a pale edge that keeps creatures visible at night; the farm's lighting sets it. */
export const rimLightColour = { value: new Color(0) };

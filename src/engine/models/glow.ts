import '../core/colours';
import { Color, MeshStandardMaterial } from 'three';

/** Colour of window glass by day, when it reflects the sky. */
export const DAY_GLASS_COLOUR = new Color(0xbfe3f2);

/** The window glass of all houses; the lighting makes it glow at night. */
export const houseGlow = new MeshStandardMaterial({
  color: DAY_GLASS_COLOUR,
  emissive: 0xffc46b,
  emissiveIntensity: 0,
  toneMapped: false, // has no effect at present: nothing is drawn with tone mapping
  userData: { live: true },
});

/** Colour of the rim light, a pale edge that keeps creatures visible at night; the farm's lighting sets it. */
export const rimLightColour = { value: new Color(0) };

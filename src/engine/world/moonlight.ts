/** How much of its green the meadow loses in the moonlight, from 0 to 1. */
export const moonlitShare = { value: 0 };

/**
 * Shader uniform with the brightness of the farm's water, without foam and glitter: 1 by day, less than half in the
 * moonlight. Otherwise the water would shine brighter than the meadow around it.
 */
export const waterBrightness = {
  get value() {
    return 1 / (1 + 5 * moonlitShare.value);
  },
};

/**
 * Returns shader code that turns the colour of grass and leaves bluish in the moonlight. It needs `moonlit` as a
 * uniform. Both arguments are GLSL: the colour's variable, and how strongly it changes, from 0 to 1.
 */
const moonlightShader = (colour: string, share: string) =>
  `if (moonlit > 0.0) ${colour} = mix(${colour}, dot(${colour}, vec3(0.3, 0.55, 0.15)) * vec3(0.43, 0.93, 1.0), ${share});`;

/** Shader code for the ground's colour `c`. */
export const GROUND_MOONLIGHT_SHADER = moonlightShader('c', 'moonlit');
/** Shader code for plants: they keep more of their green, so that they stand out from the ground. */
export const PLANT_MOONLIGHT_SHADER = moonlightShader('diffuseColor.rgb', '0.6 * moonlit');

import { ColorManagement, ShaderChunk } from 'three';
import { patchShader } from './shaders';

// Colours are display values (sRGB) and are mixed without conversion. This has to run before any colour is created.
ColorManagement.enabled = false;

/** Converts a brightness to three's light intensity: three divides it by π, so this multiplies it. */
export const lightIntensity = (brightness: number) => brightness * Math.PI;

/** Returns a colour for CSS, such as "#f3dcb6". */
export const cssColour = (colour: number) => `#${colour.toString(16).padStart(6, '0')}`;

// Replaces three's attenuation of lamps, which is too bright nearby and too dark further away. This one falls to zero
// at the lamp's range; a higher decay makes it fall sooner.
ShaderChunk.lights_pars_begin = patchShader(
  ShaderChunk.lights_pars_begin,
  'float getDistanceAttenuation(',
  `float getDistanceAttenuation( const in float d, const in float reach, const in float decay ) {
	return reach > 0.0 ? pow( saturate( 1.0 - d / reach ), decay ) : 1.0;
}
float libraryAttenuation(`,
);

// Skips the lighting of surfaces that a lamp's light doesn't reach: most of them at night, and all of them by day, when
// the lamps are off.
ShaderChunk.lights_fragment_begin = patchShader(
  ShaderChunk.lights_fragment_begin,
  /(getPointLightInfo\([\s\S]*?)(RE_Direct\([^;]*;)/,
  '$1if ( directLight.visible ) $2',
);

// Skips the lookup in the shadow map where the shadows' intensity is 0.
ShaderChunk.shadowmap_pars_fragment = patchShader(
  ShaderChunk.shadowmap_pars_fragment,
  /inFrustum && shadowCoord\.z <= 1\.0/g,
  'inFrustum && shadowCoord.z <= 1.0 && shadowIntensity > 0.0',
);

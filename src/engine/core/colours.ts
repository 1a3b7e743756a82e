import { ColorManagement, ShaderChunk } from 'three';
import { patched } from './shaders';

// Colours of this game are display values and are mixed as they stand.
// Loaded before anything makes a colour.
ColorManagement.enabled = false;

/** The 3D library divides light by π; this gives a strength its meaning back. */
export const lit = (strength: number) => strength * Math.PI;

/** A colour as the page writes it. */
export const css = (colour: number) => `#${colour.toString(16).padStart(6, '0')}`;

// A lamp's light falls to nothing at its reach, the sooner the higher its decay. The library's
// own fall-off, which steps aside here, blinds from near and is dark further off.
ShaderChunk.lights_pars_begin = patched(
  ShaderChunk.lights_pars_begin,
  'float getDistanceAttenuation(',
  `float getDistanceAttenuation( const in float d, const in float reach, const in float decay ) {
	return reach > 0.0 ? pow( saturate( 1.0 - d / reach ), decay ) : 1.0;
}
float libraryAttenuation(`,
);

// A surface out of a lamp's reach costs nothing but the look at how far it is: most are, by day all.
ShaderChunk.lights_fragment_begin = patched(
  ShaderChunk.lights_fragment_begin,
  /(getPointLightInfo\([\s\S]*?)(RE_Direct\([^;]*;)/,
  '$1if ( directLight.visible ) $2',
);

// Nor is the shadow's picture looked at where no shadows are wanted.
ShaderChunk.shadowmap_pars_fragment = patched(
  ShaderChunk.shadowmap_pars_fragment,
  /inFrustum && shadowCoord\.z <= 1\.0/g,
  'inFrustum && shadowCoord.z <= 1.0 && shadowIntensity > 0.0',
);

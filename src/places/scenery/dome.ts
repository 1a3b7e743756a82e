import { BackSide, Color, Mesh, ShaderMaterial, SphereGeometry } from 'three';
import { once } from '../../engine/core/once';
import { camera } from '../../engine/core/stage';
import { grainTexture } from '../../engine/world/noise-texture';
import { clockUniform } from '../../engine/world/surface-shader';
import { contentsOfArea } from '../inner/world';

/** Direction of the moon, a little east of north: metres to the east for each metre to the north. */
export const MOON_DIRECTION = 0.06;
/** Direction of the sunset, a little west of north: metres to the east for each metre to the north. */
export const SUNSET_DIRECTION = -0.03;

/** Shader code of the sky: moving clouds, stars, and sunset and moonrise in the north, where the camera looks. */
const SKY_SHADER = `
uniform vec3 low, high; // colours of the sky at the horizon and high above
uniform float night, dusk, clock;
uniform sampler2D grain;
varying vec3 vWay; // direction from the camera

float disc(vec3 way, vec3 at, float size) {
  return smoothstep(size, size * 0.86, distance(way, normalize(at)));
}

void main() {
  vec3 way = normalize(vWay);
  float up = max(way.y, 0.0);
  vec3 c = mix(low, high, smoothstep(0.0, 0.3, up)); // colour of the sky, from the horizon to high above

  // the moon rises when the sun has set
  float rise = smoothstep(0.6, 1.0, night);
  vec3 sun = normalize(vec3(${SUNSET_DIRECTION}, 0.05 - 0.14 * night, -1.0));
  float near = max(dot(way, sun), 0.0); // 1 at the sun, less further away from it
  c += dusk * vec3(0.32, 0.2, 0.04) * pow(near, 14.0);
  c = mix(c, vec3(1.0, 0.9, 0.66), dusk * disc(way, sun, 0.03));

  // Coordinates in the texture of the clouds. 'up' is never negative: with 'way.y' they would become infinite below the
  // horizon, and filtering the texture there would hang some devices.
  vec2 spot = way.xz / (up + 0.14);
  float puffs = texture2D(grain, spot * vec2(0.03, 0.07) + clock * 0.0005).b;
  puffs += 0.4 * texture2D(grain, spot * vec2(0.09, 0.21) - clock * 0.0003).b;
  float cloud = smoothstep(0.62, 0.95, puffs) * smoothstep(0.012, 0.05, way.y);
  vec3 white = mix(vec3(1.0), vec3(1.0, 0.82, 0.7), dusk);
  c = mix(c, white, cloud * mix(0.75, 0.05, night));

  vec2 cell = vec2(atan(way.x, way.z) * 46.0, way.y * 46.0);
  // two random numbers for each cell of a grid; a cell has at most one star
  vec2 dice = fract(sin(vec2(dot(floor(cell), vec2(12.99, 78.23)), dot(floor(cell), vec2(39.35, 11.14)))) * 43758.5);
  float star = step(0.72, dice.x) * smoothstep(0.09, 0.02, distance(fract(cell), 0.2 + 0.6 * dice.yx));
  star *= 0.6 + 0.4 * sin(clock * (1.0 + dice.y) + 40.0 * dice.x);
  c += night * star * smoothstep(0.005, 0.06, way.y) * (1.0 - cloud);
  vec3 moon = vec3(${MOON_DIRECTION}, 0.062 - 0.1 * (1.0 - rise), -1.0);
  c += rise * vec3(0.1, 0.13, 0.2) * pow(max(dot(way, normalize(moon)), 0.0), 90.0);
  c = mix(c, vec3(0.97, 0.96, 0.86), rise * disc(way, moon, 0.026));
  gl_FragColor = vec4(c, 1.0);
}`;

const getSkyDome = once(() => {
  const material = new ShaderMaterial({
    uniforms: {
      low: { value: new Color() },
      high: { value: new Color() },
      night: { value: 0 },
      dusk: { value: 0 },
      clock: clockUniform,
      grain: { value: grainTexture() },
    },
    vertexShader: `varying vec3 vWay;
void main() {
  vWay = position;
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}`,
    fragmentShader: SKY_SHADER,
    side: BackSide,
    depthWrite: false,
  });
  const mesh = new Mesh(new SphereGeometry(300, 24, 16), material);
  mesh.renderOrder = -1;
  return mesh;
});

/** Colours of the sky high above the horizon. */
const ZENITH_COLOURS = {
  day: new Color(0x5fb4e6),
  dusk: new Color(0x7a6fb0),
  night: new Color(0x060b1e),
};

/**
 * Draws the sky over a place. `horizon` is the colour at the horizon. `night` and `dusk` say how much it is night and
 * dusk, 0 to 1.
 */
export function drawSky(areaIndex: number, horizon: Color, night: number, dusk: number): void {
  const { group } = contentsOfArea(areaIndex);
  const { material, position, parent } = getSkyDome();
  if (parent !== group) group.add(getSkyDome());
  position.copy(camera.position).sub(group.position);
  const { low, high, ...shares } = material.uniforms;
  low?.value.copy(horizon);
  high?.value
    .copy(ZENITH_COLOURS.day)
    .lerp(ZENITH_COLOURS.dusk, dusk)
    .lerp(ZENITH_COLOURS.night, night);
  for (const [name, value] of Object.entries({ night, dusk })) {
    if (shares[name]) shares[name].value = value;
  }
}

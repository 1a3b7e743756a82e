import {
  type CanvasTexture,
  Mesh,
  MeshLambertMaterial,
  PlaneGeometry,
  RepeatWrapping,
} from 'three';
import { mulberry32 } from '../../engine/core/random';
import { paintTexture } from '../../engine/core/textures';
import { setSurfaceShader } from '../../engine/world/surface-shader';

/** Z position of the quay's edge, where the square ends. */
export const QUAY_Z = 10;
/** The paved area, from the hills to the quay. */
export const PAVED_AREA = { x0: -27, x1: 27, z0: -31, z1: QUAY_Z };

const JOINT_COLOUR = '#837459';

const stoneColour = (brightness: number) =>
  `rgb(${brightness}, ${brightness - 14}, ${brightness - 40})`;

function repeatTexture(texture: CanvasTexture): CanvasTexture {
  texture.wrapS = texture.wrapT = RepeatWrapping;
  return texture;
}

/** Texture of rounded stones in rows, every other row shifted by half a stone. */
function paintStoneRows(): CanvasTexture {
  const random = mulberry32(99);
  const texture = paintTexture(256, 256, (ctx) => {
    ctx.fillStyle = JOINT_COLOUR;
    ctx.fillRect(0, 0, 256, 256);
    for (let row = 0; row < 8; row++) {
      for (let i = -1; i < 8; i++) {
        const brightness = 150 + Math.floor(50 * random());
        const x = 32 * i + (row % 2 ? 16 : 0);
        const y = 32 * row;
        // a stone that crosses the left edge is drawn at the right edge, too, so that the texture tiles
        for (const stoneX of i < 0 ? [x, x + 256] : [x]) {
          ctx.fillStyle = stoneColour(brightness);
          ctx.beginPath();
          ctx.roundRect(stoneX + 1.5, y + 1.5, 29, 29, 7);
          ctx.fill();
          ctx.fillStyle = 'rgba(255, 255, 255, .1)';
          ctx.fillRect(stoneX + 6, y + 5, 18, 4);
        }
      }
    }
  });
  return repeatTexture(texture);
}

/** Radius in pixels of a fan of paving stones in the texture. */
const FAN_RADIUS = 128;
/** Width in pixels of one ring of stones in such a fan. */
const RING_WIDTH = 25;

/** Texture of stones laid in fans that overlap like a fish's scales. */
function paintStoneFans(): CanvasTexture {
  const texture = paintTexture(512, 512, (ctx) => {
    // Each row covers part of the row above it, so the rows are drawn from top to bottom. Some fans begin outside the
    // texture, so that it tiles.
    for (let row = -2; row < 12; row++) {
      for (let i = -1; i < 3; i++) {
        const random = mulberry32(40 * ((row + 8) % 8) + ((i + 2) % 2));
        drawStoneFan(
          ctx,
          2 * FAN_RADIUS * i + (row % 2 ? FAN_RADIUS : 0),
          (FAN_RADIUS / 2) * row,
          random,
        );
      }
    }
  });
  return repeatTexture(texture);
}

function drawStoneFan(ctx: CanvasRenderingContext2D, x: number, y: number, random: () => number) {
  ctx.fillStyle = JOINT_COLOUR;
  ctx.beginPath();
  ctx.arc(x, y, FAN_RADIUS, 0, 2 * Math.PI);
  ctx.fill();
  ctx.lineWidth = RING_WIDTH - 3;
  for (let ringIndex = 0; ringIndex < 5; ringIndex++) {
    const ringRadius = FAN_RADIUS - RING_WIDTH * (ringIndex + 0.5);
    const count = Math.max(5, Math.round((2 * Math.PI * ringRadius) / 30));
    for (let stoneIndex = 0; stoneIndex < count; stoneIndex++) {
      const startAngle = (stoneIndex * 2 * Math.PI) / count + ringIndex;
      const brightness = 158 + Math.floor(46 * random());
      // the stones of the outermost ring are redder
      ctx.strokeStyle = ringIndex
        ? stoneColour(brightness)
        : `rgb(${brightness}, ${brightness - 40}, ${brightness - 66})`;
      ctx.beginPath();
      ctx.arc(x, y, ringRadius, startAngle, startAngle + (2 * Math.PI) / count - 3 / ringRadius);
      ctx.stroke();
    }
  }
}

/**
 * Shader code of the pavement: light streets with dark edges, fans on the square, and a black and white wave pattern
 * along the quay. Streets look worn, quiet corners have moss between the stones.
 */
const PAVING_SHADER = `
uniform sampler2D grain, rows, fans;

/** Metres to the middle of the nearest street. */
float toStreet(vec2 p) {
  // 'row' is the distance to the nearest street from west to east, 'lane' to the nearest one from north to south
  float row = min(min(abs(p.y + 3.0), abs(p.y + 15.0)), abs(p.y + 26.0));
  float lane = min(abs(abs(p.x) - 22.0), abs(p.x));
  return min(row + 9.0 * step(25.0, abs(p.x)), lane + 9.0 * (step(p.y, -26.5) + step(-2.5, p.y)));
}

// 'inRows', 'inFans' and 'small' are the colours of three patterns of stones: rows, fans, and rows of smaller stones.
vec3 paving() {
  vec2 p = vSpot; // point on the pavement, in metres
  float cloud = texture2D(grain, p / 27.0).b - 0.5; // large light and dark patches
  vec3 near = texture2D(grain, p / 6.0).rgb - 0.5; // small details
  vec3 inRows = texture2D(rows, p / 3.86).rgb;
  vec3 inFans = texture2D(fans, p / 5.0).rgb;
  vec3 small = texture2D(rows, p / 1.7).rgb; // rows of smaller stones

  float street = toStreet(p); // distance in metres
  float way = 1.0 - step(1.6, street); // 1 on a street, else 0
  vec3 c = inRows * mix(vec3(0.84, 0.83, 0.84), vec3(1.08, 1.05, 1.0), way); // the pavement's colour so far
  float worn = way; // 1 where many people walk, so that no moss grows

  float square = step(-1.4, p.y); // 1 on the square, else 0
  c = mix(c, inFans * vec3(1.08, 1.03, 0.98), square);
  worn = max(worn, square * smoothstep(5.0, 1.5, abs(p.x)));

  // draws a row of dark stones along the edges of the streets
  float edge = 1.0 - step(0.13, abs(street - 1.6));
  c = mix(c, small * vec3(0.66, 0.6, 0.62), edge);

  // the strip along the quay with black and white waves; 'walk' is 0 at its northern edge, 1 at the southern one
  float walk = (p.y - 6.1) / 3.4;
  float wave = (p.y + 0.42 * sin(1.55 * p.x)) / 1.2;
  float soft = 1.5 * fwidth(wave); // blurs the edge between black and white by about a pixel
  float dark = smoothstep(0.5 - soft, 0.5 + soft, abs(2.0 * fract(wave) - 1.0));
  vec3 mosaic = small * mix(vec3(1.26, 1.22, 1.24), vec3(0.6, 0.62, 0.72), dark);
  mosaic = mix(mosaic, small * vec3(0.66, 0.6, 0.62), step(0.46, abs(walk - 0.5)));
  c = mix(c, mosaic, step(0.0, walk));

  c *= 1.0 + 0.3 * cloud + 0.16 * near.b + 0.1 * near.g;
  float joint = smoothstep(0.56, 0.46, inRows.g) * (1.0 - square);
  float moss = smoothstep(0.02, 0.16, cloud + 0.35 * near.b) * (1.0 - worn);
  c = mix(c, vec3(0.42, 0.5, 0.25), moss * (0.16 + 0.6 * joint) * (1.0 - 0.75 * square));
  return c;
}`;

/** Builds the whole pavement as one plane. */
export function buildPaving(): Mesh {
  const { x0, x1, z0, z1 } = PAVED_AREA;
  const plane = new PlaneGeometry(x1 - x0, z1 - z0).rotateX(-Math.PI / 2);
  plane.translate((x0 + x1) / 2, 0, (z0 + z1) / 2);
  const material = new MeshLambertMaterial();
  setSurfaceShader(material, {
    uniforms: { rows: { value: paintStoneRows() }, fans: { value: paintStoneFans() } },
    attributes: '',
    varyings: 'varying vec2 vSpot;',
    vertexCode: 'vSpot = position.xz;',
    fragmentFunctions: PAVING_SHADER,
    colorCode: 'diffuseColor.rgb = paving();',
  });
  const mesh = new Mesh(plane, material);
  mesh.receiveShadow = true;
  return mesh;
}

import { type Group, MeshLambertMaterial } from 'three';
import { damp } from '../../engine/core/maths';
import { setFields } from '../../engine/core/set';
import { gBox } from '../../engine/core/shapes';
import { cragGeometry, foliageGeometry } from '../../engine/world/wild-shapes';
import { player } from '../../farm/player';
import { ilhaHalo } from '../../places/scenery/halos';
import {
  ilhaBeam,
  ilhaMat,
  ilhaMesh,
  ilhaPut,
  ilhaTint,
  type ScenePiece,
} from '../../places/scenery/pieces';
import type { Site } from '../../places/scenery/site';
import { VALE_T } from '../shape';
import { addCrag } from './mountains';

const POST_COLOUR = 0x6b4426;
const BEAM_COLOUR = 0x8a5a33;
const LAMP_COLOUR = 0xffe2a0;

/**
 * Builds the tunnel as a passage between hills, open at the top so that the player can be seen. It has rough walls,
 * wooden posts with lamps, and daylight at the far end.
 */
export function addTunnel(site: Site): void {
  const { pieces, glowingPieces, random, randomBetween, addPiece, areaContents, areaIndex } = site;
  for (const [x, z, width, height] of [
    // low, so that the camera can see the player over them
    [-49.5, 44, 12.5, 3.8],
    [-30.5, 44, 12.5, 3.8],
    [-40, 60, 13, 12],
    [-50.5, 52, 13, 12],
    [-29.5, 52, 13, 11],
  ] as const) {
    addCrag(site, x, z, width, height);
  }
  const { x, z0 } = VALE_T;
  for (let z = z0; z <= 50.8; z += 1.6) {
    for (const side of [-1, 1]) {
      const wallX = x + side * randomBetween(2.5, 2.8);
      const rockTransform = ilhaMat(
        wallX,
        -0.2,
        z,
        0.95,
        randomBetween(1.7, 2.5),
        1.15,
        0,
        6 * random(),
      );
      ilhaPut(pieces, cragGeometry(), ilhaTint(0x857f78, random, 0.08), rockTransform);
    }
  }
  for (let z = 39; z < 50; z += 5) {
    for (const side of [-1, 1])
      addPiece(gBox(0.24, 2.9, 0.24), POST_COLOUR, x + 1.95 * side, 1.45, z);
    ilhaBeam(pieces, gBox(1, 1, 1), POST_COLOUR, x + 1.9, 2.75, z, x + 1.45, 2.75, z, 0.1);
    ilhaPut(glowingPieces, gBox(0.24, 0.32, 0.24), LAMP_COLOUR, ilhaMat(x + 1.6, 2.5, z));
    addPiece(gBox(0.32, 0.06, 0.32), 0x2b2724, x + 1.6, 2.7, z);
    ilhaHalo(areaContents.group, areaIndex, x + 1.6, 2.5, z, 2.6, 0xffc870, true);
  }
  addPostsWithBeam(pieces, 51.1);
  ilhaPut(glowingPieces, gBox(4, 3.4, 0.1), 0xfff3cf, ilhaMat(x, 1.7, 51.4));
}

/** Adds two strong posts with a beam across. */
function addPostsWithBeam(pieces: ScenePiece[], z: number) {
  const { x } = VALE_T;
  ilhaPut(pieces, gBox(5.4, 0.46, 0.5), BEAM_COLOUR, ilhaMat(x, 3.35, z));
  for (const side of [-1, 1]) {
    ilhaPut(pieces, gBox(0.42, 3.3, 0.42), BEAM_COLOUR, ilhaMat(x + 2.15 * side, 1.65, z));
    ilhaBeam(pieces, gBox(1, 1, 1), POST_COLOUR, x + 2 * side, 2.4, z, x + 1.1 * side, 3.2, z, 0.2);
  }
}

/**
 * Adds the ivy-covered posts and beam at the valley's end of the tunnel. Call the returned function in each frame: it
 * hides them once the player has left the tunnel, because they would block the view.
 */
export function addTunnelFrame(parent: Group): (dt: number) => void {
  const { x, z0 } = VALE_T;
  const pieces: ScenePiece[] = [];
  addPostsWithBeam(pieces, z0);
  for (let i = 0; i < 11; i++) {
    const leafTransform = ilhaMat(
      x - 2.5 + 0.5 * i,
      3.62 - 0.1 * (i % 3),
      z0 + 0.05,
      0.34,
      0.26,
      0.32,
      0,
      i,
    );
    ilhaPut(pieces, foliageGeometry(), i % 2 ? 0x5f9a3c : 0x74b048, leafTransform);
  }
  const mesh = ilhaMesh(pieces);
  const material = new MeshLambertMaterial({ vertexColors: true, transparent: true, opacity: 0 });
  setFields(mesh, { material, name: '', castShadow: true });
  parent.add(mesh);
  return (dt) => {
    const hasPassed = player.pos.z - parent.position.z < z0 - 1;
    material.opacity += ((hasPassed ? 0 : 1) - material.opacity) * damp(6, dt);
    mesh.visible = material.opacity > 0.02;
  };
}

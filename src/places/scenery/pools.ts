import { type Group, InstancedMesh, MeshBasicMaterial, Object3D } from 'three';
import { discGeo } from '../../engine/core/shapes';
import { glowMaterialSettings } from '../../engine/models/lamp';

/**
 * Adds a disc of light on the ground under each lamp. Returns a function that sets the discs' brightness: `night` says
 * how much it is night, 0 to 1.
 */
export function addLampLightDiscs(
  areaGroup: Group,
  lamps: readonly (readonly [x: number, z: number])[],
  size = 4.2,
  strength = 0.5,
): (night: number) => void {
  const material = new MeshBasicMaterial({
    ...glowMaterialSettings(),
    color: 0xffa050,
    opacity: 0,
  });
  const pools = new InstancedMesh(discGeo(), material, lamps.length);
  const disc = new Object3D();
  lamps.forEach(([x, z], i) => {
    disc.position.set(x, 0.07 + 0.001 * (i % 8), z);
    disc.scale.setScalar(size);
    disc.updateMatrix();
    pools.setMatrixAt(i, disc.matrix);
  });
  pools.frustumCulled = false;
  areaGroup.add(pools);
  return (night) => {
    pools.visible = night > 0.02;
    material.opacity = strength * night;
  };
}

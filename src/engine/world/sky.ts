import { BackSide, BufferAttribute, Mesh, MeshBasicMaterial, SphereGeometry } from 'three';
import { clamp } from '../core/maths';
import { scene, stage } from '../core/stage';

/** Builds the sky dome: white at the horizon, pale blue above. The module of the lighting tints it. */
export function buildSky(): void {
  const geometry = new SphereGeometry(220, 24, 14);
  const position = geometry.getAttribute('position');
  const colors = new Float32Array(position.count * 3);
  for (let i = 0; i < position.count; i++) {
    const height = clamp(position.getY(i) / 220, 0, 1);
    colors.set([1 - 0.3 * height, 1 - 0.15 * height, 1], i * 3);
  }
  geometry.setAttribute('color', new BufferAttribute(colors, 3));
  const material = new MeshBasicMaterial({
    vertexColors: true,
    side: BackSide,
    fog: false,
    depthWrite: false,
  });
  stage.sky = new Mesh(geometry, material);
  stage.sky.renderOrder = 2; // drawn last, where nothing covers it
  scene.add(stage.sky);
}

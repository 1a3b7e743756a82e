import { BackSide, BufferAttribute, Mesh, MeshBasicMaterial, SphereGeometry } from 'three';
import { clamp } from '../core/maths';
import { scene, stage } from '../core/stage';

/** Builds the sky dome: white at the horizon, pale blue above. The module of the lighting tints it. */
export function buildSky(): void {
  const shape = new SphereGeometry(220, 24, 14);
  const position = shape.getAttribute('position');
  const colors = new Float32Array(position.count * 3);
  for (let i = 0; i < position.count; i++) {
    const t = clamp(position.getY(i) / 220, 0, 1);
    colors.set([1 - 0.3 * t, 1 - 0.15 * t, 1], i * 3);
  }
  shape.setAttribute('color', new BufferAttribute(colors, 3));
  const paint = new MeshBasicMaterial({
    vertexColors: true,
    side: BackSide,
    fog: false,
    depthWrite: false,
  });
  stage.sky = new Mesh(shape, paint);
  stage.sky.renderOrder = 2; // drawn last, where nothing covers it
  scene.add(stage.sky);
}

// The lowest layer: maths, the renderer, sound, effects, the farm's world, all models, icons.
//
// Imports modules that no other module imports, and some that must be loaded before the higher layers.
import './models/huts';
import './models/yard-ground';
import './world/free-geometries'; // frees the memory of geometries that are no longer drawn

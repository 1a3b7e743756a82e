// The lowest layer: maths, the renderer, sound, effects, the farm's world, all models, icons.
//
// Loads the modules that must run before the higher layers, and those that no other module imports.
import './models/huts';
import './models/yard-ground';
import './world/free-geometries'; // frees the memory of geometries that are no longer drawn

// The ground: maths, the renderer, sound, effects, how the world lies, every model, icons.
//
// This door names the rooms that no other names, and those that upper floors must find here.
import './models/huts';
import './models/yard-ground';
import './world/sweep';

// How the world looks through the day: light, wind, small life, the graphics settings.
//
// Loads the modules that no other module imports, and those that upper layers rely on.
import './ambience/ambience';
import './graphics/graphics';
import './graphics/tab';

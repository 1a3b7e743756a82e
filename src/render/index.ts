// How the world looks through the day: light, wind, butterflies and other decorations, and the graphics settings.
import './ambience/ambience';
import './graphics/graphics';
import './graphics/tab';

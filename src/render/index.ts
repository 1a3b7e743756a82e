// How the world looks through the day: light, wind, small life, the graphics settings.
//
// This door names the rooms that no other names, and those that upper floors must find here.
import './ambience/ambience';
import './graphics/graphics';
import './graphics/tab';

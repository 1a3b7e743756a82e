// Loads the modules that add guard dogs, alarm towers and watchmen to the game.
import './dogs/kennel';
import './dogs/saved';
import './dogs/frame-step';
import './tower/panel';
import './watch/watchman';

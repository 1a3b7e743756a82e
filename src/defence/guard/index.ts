// Loads the modules that add guard dogs, alarm towers and watchmen to the game. No other module imports them.
import './dogs/kennel';
import './dogs/saved';
import './dogs/frame-step';
import './tower/panel';
import './watch/watchman';

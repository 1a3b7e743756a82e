// Modules of this folder that no other module imports.
import './dogs/kennel';
import './dogs/saved';
import './dogs/frame';
import './tower/panel';
import './watch/watchman';

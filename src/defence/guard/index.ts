// The rooms here that no other names.
import './dogs/kennel';
import './dogs/saved';
import './dogs/frame';
import './tower/panel';
import './watch/watchman';

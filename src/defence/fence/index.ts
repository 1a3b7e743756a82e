// The rooms here that no other names.
import './fence';
import './damage';

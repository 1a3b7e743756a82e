// The rooms here that no other names.
import './traps';
import './besta-panel';

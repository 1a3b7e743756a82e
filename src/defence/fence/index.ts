// The rooms here that no other names.
import './aim';
import './frame';
import './haunts';
import './icons';
import './land';
import './tasks';

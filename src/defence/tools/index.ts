// Loads the workshops, where tools are repaired and upgraded, and the people who work there.
import './carpentry';
import './market';
import './hands/resting'; // the workers' breaks and their way home
import './smith';

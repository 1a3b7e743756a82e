// Imports the modules that load, save and start a farm. They need the whole game, so no farm is loaded or saved
// earlier.
import './upper-layers';
import './saved/autosave';
import './saved/load';
import './start';
import { saveOnLeaving } from './saved/saving';
import { allowLoadAndSave } from './startup-lock';

allowLoadAndSave();

export { saveOnLeaving };

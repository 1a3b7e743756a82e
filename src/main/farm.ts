// Loading, saving and starting a farm. These modules need all layers, and allow loading and saving at the end.
import './upper-layers';
import './saved/autosave';
import './saved/load';
import './start';
import { saveOnLeaving } from './saved/saving';
import { allowLoadAndSave } from './startup-lock';

allowLoadAndSave();

export { saveOnLeaving };

// Who loads, writes and begins a farm. They come behind all floors, and only they end what forbids it.
import './floors';
import './saved/autosave';
import './saved/load';
import './start';
import { saveOnLeaving } from './saved/saving';
import { allowFarms } from './whole';

allowFarms();

export { saveOnLeaving };

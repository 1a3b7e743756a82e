import './music-rows.css';
import { view } from '../../engine/core/page';
import { audio } from '../../engine/sound/audio';
import { settings } from '../settings';
import { drawSettings, SETTING_ROWS, settingsReset } from '../settings-panel';
import { textForControls } from '../words';
import { MUSIC, music, musicChanged, musicTrack, setTrack } from './music';

/** Returns the name of the current track, or why there is no music. */
function nowPlayingLine(): string {
  if (audio.muted || settings.music <= 0) return 'Música desligada';
  if (music.started && music.id) return `Tocando agora: ${musicTrack().name}`;
  return textForControls('Toca quando você clicar ou apertar uma tecla');
}

SETTING_ROWS['Música de fundo'].push({
  id: 'stTracks',
  get label() {
    return nowPlayingLine();
  },
  choices: () => [
    ['todas', 'Todas'],
    ...MUSIC.map(({ id, name, short }) => [id, view.W < 900 ? short : name] as const),
  ],
  now: () => settings.track,
  choose: setTrack,
});

musicChanged.answer(drawSettings);

settingsReset.after(() => setTrack('todas'));

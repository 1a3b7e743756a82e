import './music-rows.css';
import { view } from '../../engine/core/page';
import { audio } from '../../engine/sound/audio';
import { settings } from '../settings';
import { paint, restored, SETTING_ROWS } from '../settings-panel';
import { forHands } from '../words';
import { MUSIC, music, musicTrack, nowPlaying, setTrack } from './music';

/** Returns the name of the current track, or why there is no music. */
function nowPlayingLine(): string {
  if (audio.muted || settings.music <= 0) return 'Música desligada';
  if (music.started && music.id) return `Tocando agora: ${musicTrack().name}`;
  return forHands('Toca quando você clicar ou apertar uma tecla');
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

nowPlaying.answer(paint);

restored.after(() => setTrack('todas'));

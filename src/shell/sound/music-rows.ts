/*
 * Adds the choice of a track to the settings panel, which also makes the volume slider for music
 * appear. The row's label tells what the music is doing, so the panel is redrawn at each
 * `musicChanged`.
 */
import './music-rows.css';
import { view } from '../../engine/core/page';
import { audio } from '../../engine/sound/audio';
import { settings } from '../settings';
import { drawSettings, SETTING_ROWS, settingsWereReset } from '../settings-panel';
import { adaptTextToControls } from '../words';
import { MUSIC, music, musicChanged, musicTrack, setTrack } from './music';

/** Returns the name of the current track, or why there is no music. */
function musicStateText(): string {
  if (audio.muted || settings.music <= 0) return 'Música desligada';
  if (music.broken) return 'A música não carregou: escolha de novo';
  if (music.isStarted && music.trackId) return `Tocando agora: ${musicTrack().name}`;
  return adaptTextToControls('Toca quando você clicar ou apertar uma tecla');
}

SETTING_ROWS['Música de fundo'].push({
  id: 'stTracks',
  // A getter, so that each draw asks for the current state.
  get label() {
    return musicStateText();
  },
  options: () => [
    ['todas', view.width < 900 ? 'Todas' : 'Todas, em sequência'],
    ...MUSIC.map(({ id, name, shortName }) => [id, view.width < 900 ? shortName : name] as const),
  ],
  currentValue: () => settings.track,
  choose: setTrack,
});

musicChanged.answer(drawSettings);

// The reset changes only the stored track; `setTrack` also applies it to the player.
settingsWereReset.after(() => setTrack('todas'));

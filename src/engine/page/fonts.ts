import '@fontsource/lilita-one/latin.css';
import '@fontsource/fredoka/latin-500.css';
import '@fontsource/fredoka/latin-600.css';
import '@fontsource/baloo-2/latin-500.css';
import '@fontsource/baloo-2/latin-700.css';
import '@fontsource/noto-emoji/600.css';

/** True if the system has emoji: draws a green heart, and looks for green pixels. */
function hasEmoji(): boolean {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 16;
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return true;
  context.font = '14px sans-serif';
  context.fillText('💚', 0, 13);
  const { data } = context.getImageData(0, 0, 16, 16);
  return data.some((green, index) => index % 4 === 1 && green > (data[index - 1] ?? 0) + 40);
}

// on a system without emoji, this class makes `tokens.css` use the game's own emoji font instead of empty boxes
if (!hasEmoji()) document.documentElement.classList.add('no-emoji');

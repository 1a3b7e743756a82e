import { game } from '../../engine/core/game';
import { eatHint } from '../../farm/haunts/hurt';
import { calmMode } from '../../farm/night';
import { toast } from '../../farm/page';
import { touch } from '../controls/touch';
import { settings } from '../settings';
import { SETTING_ROWS } from '../settings-panel';

calmMode.answer(() => settings.calm);

SETTING_ROWS.Jogo.push({
  id: 'stCalm',
  label: 'Modo tranquilo',
  hint: 'noites sem assombrações',
  options: () => [
    ['0', 'Não'],
    ['1', 'Sim'],
  ],
  currentValue: () => (settings.calm ? '1' : '0'),
  choose: (v) => {
    settings.calm = v === '1';
    if (game.state === 'menu') return;
    toast(
      settings.calm
        ? 'Modo tranquilo: noites sem assombrações.'
        : 'As assombrações voltam à noite.',
    );
  },
});

eatHint.wrap(
  (inner) => () => (touch.on ? 'Pouca vida! Toque no coração e coma algo da mochila.' : inner()),
);

import './faint.css';
import { html } from 'lit-html';
import { adExiste, adVer } from '../../../defence/tools/ad-fix';
import { nowSeconds, onLeaveFarm } from '../../../engine/core/later';
import { $ } from '../../../engine/core/page';
import { set } from '../../../engine/core/set';
import { count } from '../../../engine/core/texts';
import { START } from '../../../engine/world/landmarks';
import { dawn } from '../../../farm/dawn';
import { netMode } from '../../../farm/deed';
import { moveTo } from '../../../farm/doors';
import { toast, tutorialOn } from '../../../farm/page';
import { inside, player } from '../../../farm/player';
import { faint, faintCost, payFaint } from '../../../farm/sleep';
import { snapCamera } from '../../../shell/camera';
import { gameStarted } from '../../../shell/home/begin';
import { updateSlots } from '../../../shell/hotbar';
import { updateHUD } from '../../../shell/hud';
import { profile } from '../../../shell/profile/profile';
import { makeWindow } from '../../windows';
import { OBRA_ICO_PLAY } from '../art';
import { adFecha } from '../card';
import { ANUNCIO } from '../state';
import { adDesiste } from '../watch';

declare module '../../../shell/profile/profile' {
  interface Profile {
    /** the player has fainted and hasn't chosen yet */
    desmaiado?: boolean;
  }
}

/** Seconds after fainting in which clicks and keys choose nothing: they are still meant for the fight. */
const IGNORE_INPUT_TIME = 0.6;
/** Seconds without damage after waking up. */
const INVULNERABLE_TIME = 3;

const faintState = {
  /** when the player fainted, on the page's clock, in seconds */
  at: 0,
  /** why the last video gave no reward */
  says: '',
  /** lets the night pass without the player */
  sleep: () => {},
};

const card = makeWindow({
  id: 'adMorte',
  title: 'Você desmaiou!',
  focus: 'adViver',
  firm: true,
  refuse: () => acceptNight(),
  draw: () => {
    const lost = faintCost();
    return html`
      <p>
        Se aceitar, a noite passa sem você: as assombrações comem a horta que não estiver
        protegida${lost ? html` e você perde <b>${count(lost, 'moeda')}</b>` : ''}.
      </p>
      <button id="adViver" class="btn ad-breathe" @click=${watchVideo}>
        ${OBRA_ICO_PLAY}
        <span>Ver anúncio e voltar agora<small>Acorda em casa na hora, sem perder nada</small></span>
      </button>
      <p class="ad-why" role="status" ?hidden=${!faintState.says}>${faintState.says}</p>
      <button id="adDormir" class="btn plain" @click=${acceptNight}>Aceitar e dormir</button>
    `;
  },
});

/** Lays the player on their back, half a body's thickness above the ground, or lets them stand again. */
function setLying(down: boolean) {
  player.pos.y = down ? 0.28 : 0;
  if (player.rig) player.rig.root.rotation.x = down ? -Math.PI / 2 : 0;
}

const isTooSoon = () => nowSeconds() - faintState.at < IGNORE_INPUT_TIME;

function endFaint() {
  ANUNCIO.morte = false;
  delete profile.desmaiado;
  setLying(false);
  card.close();
}

function acceptNight() {
  if (!ANUNCIO.morte || isTooSoon()) return;
  adDesiste('reviver');
  endFaint();
  faintState.sleep();
}

function watchVideo() {
  if (isTooSoon()) return;
  adVer('reviver', wake, (_, says) => {
    faintState.says = says;
    card.refresh();
  });
}

function wake() {
  if (!ANUNCIO.morte) return;
  getUp();
  toast('Você acordou em casa, sem perder nada.');
}

function getUp() {
  endFaint();
  if (inside.place) moveTo(null);
  player.pos.set(START.x, 0, START.z);
  player.kb.set(0, 0, 0);
  set(player, { yaw: 0, targetYaw: 0, act: null, hp: player.maxHp, invuln: INVULNERABLE_TIME });
  snapCamera();
  flash();
  updateSlots();
  updateHUD();
}

// the player lay there until the morning, so there is no night left to sleep through
dawn.after(() => {
  if (!ANUNCIO.morte) return;
  adDesiste('reviver');
  getUp();
  payFaint(faintCost());
});

/** Flashes the screen as the player wakes up. */
function flash() {
  const light = document.createElement('div');
  light.className = 'ad-flash';
  light.addEventListener('animationend', () => light.remove());
  $('hud')?.append(light);
}

faint.wrap((inner) => () => {
  const may = adExiste() && !netMode() && !ANUNCIO.vendo && !tutorialOn();
  adFecha();
  if (!may || !card.open()) {
    inner();
    return;
  }
  ANUNCIO.morte = true;
  profile.desmaiado = true;
  // haunts don't attack a player who lies there, so the model needn't flicker as after a hit
  set(player, { act: null, invuln: 0 });
  setLying(true);
  set(faintState, { at: nowSeconds(), says: '', sleep: inner });
  card.refresh();
});

// reloading the page doesn't avoid the choice
gameStarted.after(() => {
  if (!profile.desmaiado) return;
  delete profile.desmaiado; // if there is no video any more, the night just passes
  player.hp = 0;
  faint();
});

onLeaveFarm(() => {
  if (!ANUNCIO.morte) return;
  ANUNCIO.morte = false;
  setLying(false);
});

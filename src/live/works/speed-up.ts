import './speed-up.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { falta, fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { sfx } from '../../engine/sound/sfx';
import {
  obraAvanca,
  obraFalta,
  obraLonga,
  obraPreco,
  obraRelogio,
} from '../../farm/building/speed-up';
import { type Work, workOn, works } from '../../farm/building/works';
import { multiplayerRole } from '../../farm/deed';
import { spend } from '../../farm/money';
import { saveGame } from '../../farm/page';
import { OBRA_ICO_PLAY } from '../ads/art';
import { makeWindow } from '../windows';
import { obraMarcaEspera, secondsUntilNextVideo } from './video-waits';

/** Content of the window that offers to speed up a building job. */
export interface SpeedUpOffer {
  title: string;
  /** text before and after the remaining time */
  textAroundTime: readonly [before: string, after: string];
  /** the offered video; null where there are no videos */
  video: { text: string; smallText: string; isLocked?: boolean; watch(): void } | null;
  /** true if the player can pay with coins instead */
  canPayCoins: boolean;
}

/** Gives the reward for a video: speeds the building job up. */
export function giveVideoReward({ kind, targetId }: Work): void {
  // finds the building job again: if the farm was loaded anew during the video, the job is a new object
  const work = workOn(kind, targetId);
  if (!work) return;
  obraMarcaEspera(work);
  obraAvanca(work);
}

/** Plays a video that speeds the building job up. */
export function obraVerAnuncio(work: Work): void {
  if (multiplayerRole() === 'guest' || !works.includes(work) || secondsUntilNextVideo(work)) return;
  adVer('obra', () => giveVideoReward(work));
}

function createVideoOffer(work: Work): SpeedUpOffer['video'] {
  if (!adExiste()) return null;
  const waitTime = secondsUntilNextVideo(work);
  const effectText = obraLonga(work) ? 'a obra anda 1 hora' : 'a obra fica pronta';
  return {
    text: 'Ver anúncio',
    smallText: waitTime
      ? `Próximo anúncio em ${obraRelogio(waitTime)}`
      : `Grátis: assista até o fim e ${effectText}`,
    isLocked: waitTime > 0,
    watch: () => obraVerAnuncio(work),
  };
}

/** Returns the window's content. During a visit, `video-help/building.ts` replaces it. */
export const createSpeedUpOffer = hook(
  (work: Work): SpeedUpOffer => ({
    title: 'Acelerar a obra?',
    textAroundTime: [
      `${work.name} · faltam `,
      obraLonga(work) ? '. Cada vez adianta 1 hora:' : '. Ela fica pronta na hora:',
    ],
    video: createVideoOffer(work),
    canPayCoins: true,
  }),
);

/** Kind and target of the building job that the window shows. The job itself is replaced when the farm loads again. */
let shownWorkKey: Pick<Work, 'kind' | 'targetId'> | null = null;
const findShownWork = () => shownWorkKey && workOn(shownWorkKey.kind, shownWorkKey.targetId);

const speedUpWindow = makeWindow({
  id: 'obraJan',
  icon: 'martelo',
  title: () => {
    const work = findShownWork();
    return html`<span id="oacTit">${work && createSpeedUpOffer(work).title}</span>`;
  },
  pausesGame: true,
  focusId: 'oacAd',
  isObsolete: () => {
    const work = findShownWork();
    return !work || obraFalta(work) <= 0;
  },
  draw: () => {
    const work = findShownWork();
    return work ? renderSpeedUpOffer(work) : nothing;
  },
});

/** Returns a click handler that closes the window, then calls `action`. */
const createCloseHandler = (action?: () => void) => () => {
  speedUpWindow.close();
  action?.();
};

function renderSpeedUpOffer(work: Work): TemplateResult {
  const { textAroundTime, video, canPayCoins } = createSpeedUpOffer(work);
  return html`
    <p id="oacSub">${textAroundTime[0]}<b>${obraRelogio(obraFalta(work))}</b>${textAroundTime[1]}</p>
    <div class="obra-ways">
      ${
        video
          ? html`
              <button
                id="oacAd"
                class="btn ad-breathe"
                ?disabled=${video.isLocked}
                @click=${createCloseHandler(video.watch)}
              >
                ${OBRA_ICO_PLAY}<span id="oacAdTxt">${video.text}<small>${video.smallText}</small></span>
              </button>
            `
          : nothing
      }
      ${canPayCoins ? renderPayButton(work) : nothing}
    </div>
    <button id="oacNao" class="no-thanks" @click=${createCloseHandler()}>Agora não</button>
  `;
}

function renderPayButton(work: Work) {
  const price = obraPreco(work);
  const missingCoins = price - game.coins;
  const smallText =
    missingCoins > 0
      ? `Você tem ${fmtN(Math.floor(game.coins))}: ${falta(fmtN(Math.ceil(missingCoins)))}`
      : obraLonga(work)
        ? 'Adianta 1 hora da obra'
        : '200 moedas por minuto que falta';
  return html`
    <button id="oacMoe" class="btn sun" ?disabled=${missingCoins > 0} @click=${() => payWithCoins(work)}>
      ${ico('moeda')}<span>Pagar ${fmtN(price)} moedas<small>${smallText}</small></span>
    </button>
  `;
}

function payWithCoins(work: Work) {
  const price = obraPreco(work);
  if (!works.includes(work) || game.coins < price) speedUpWindow.refresh();
  else {
    spend(price, 'Acelerar obra');
    speedUpWindow.close();
    obraAvanca(work);
    sfx.coin();
    saveGame();
  }
}

/** Opens the window that offers to speed a building job up. */
export const obraJanAbre = hook((work: Work): void => {
  if (game.state !== 'playing' || multiplayerRole() === 'guest') return;
  if (!works.includes(work) || obraFalta(work) <= 1) return;
  shownWorkKey = { kind: work.kind, targetId: work.targetId };
  speedUpWindow.open();
});

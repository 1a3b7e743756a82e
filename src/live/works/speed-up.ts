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
} from '../../farm/building/hurry';
import { type Work, workOn, works } from '../../farm/building/works';
import { netMode } from '../../farm/deed';
import { spend } from '../../farm/money';
import { saveGame } from '../../farm/page';
import { updateHUD } from '../../shell/hud';
import { OBRA_ICO_PLAY } from '../ads/art';
import { makeWindow } from '../windows';
import { obraEspera, obraMarcaEspera } from './waits';

/** What the window offers for a building job. */
export interface SpeedUp {
  title: string;
  /** text before and after the remaining time */
  says: readonly [before: string, after: string];
  /** the offered video; null where there are no videos */
  video: { text: string; small: string; locked?: boolean; watch(): void } | null;
  /** true if the player can pay with coins instead */
  coins: boolean;
}

/** Gives the reward for a video, here and on the offer card: speeds the building job up. */
export function giveVideoReward({ kind, ref }: Work): void {
  const work = workOn(kind, ref); // the farm may have been loaded again since
  if (!work) return;
  obraMarcaEspera(work);
  obraAvanca(work);
}

/** Plays a video that speeds the building job up. */
export function obraVerAnuncio(work: Work): void {
  if (netMode() === 'guest' || !works.includes(work) || obraEspera(work)) return;
  adVer('obra', () => giveVideoReward(work));
}

function videoOffer(work: Work): SpeedUp['video'] {
  if (!adExiste()) return null;
  const wait = obraEspera(work);
  const gives = obraLonga(work) ? 'a obra anda 1 hora' : 'a obra fica pronta';
  return {
    text: 'Ver anúncio',
    small: wait
      ? `Próximo anúncio em ${obraRelogio(wait)}`
      : `Grátis: assista até o fim e ${gives}`,
    locked: wait > 0,
    watch: () => obraVerAnuncio(work),
  };
}

/** Returns what the window offers. During a visit, `video-help/building.ts` replaces the offer. */
export const obraOferta = hook(
  (work: Work): SpeedUp => ({
    title: 'Acelerar a obra?',
    says: [
      `${work.name} · faltam `,
      obraLonga(work) ? '. Cada vez adianta 1 hora:' : '. Ela fica pronta na hora:',
    ],
    video: videoOffer(work),
    coins: true,
  }),
);

/** Kind and number of the building job that the window is about. */
let shownKey: Pick<Work, 'kind' | 'ref'> | null = null;
const shown = () => shownKey && workOn(shownKey.kind, shownKey.ref);

const panel = makeWindow({
  id: 'obraJan',
  icon: 'martelo',
  title: () => {
    const work = shown();
    return html`<span id="oacTit">${work && obraOferta(work).title}</span>`;
  },
  pauses: true,
  focus: 'oacAd',
  over: () => {
    const work = shown();
    return !work || obraFalta(work) <= 0;
  },
  draw: () => {
    const work = shown();
    return work ? draw(work) : nothing;
  },
});

/** Returns a click handler that closes the window, then calls `to`. */
const closeThen = (to?: () => void) => () => {
  panel.close();
  to?.();
};

function draw(work: Work): TemplateResult {
  const { says, video, coins } = obraOferta(work);
  return html`
    <p id="oacSub">${says[0]}<b>${obraRelogio(obraFalta(work))}</b>${says[1]}</p>
    <div class="obra-ways">
      ${
        video
          ? html`
              <button
                id="oacAd"
                class="btn ad-breathe"
                ?disabled=${video.locked}
                @click=${closeThen(video.watch)}
              >
                ${OBRA_ICO_PLAY}<span id="oacAdTxt">${video.text}<small>${video.small}</small></span>
              </button>
            `
          : nothing
      }
      ${coins ? payButton(work) : nothing}
    </div>
    <button id="oacNao" class="no-thanks" @click=${closeThen()}>Agora não</button>
  `;
}

function payButton(work: Work) {
  const price = obraPreco(work);
  const short = price - game.coins;
  const small =
    short > 0
      ? `Você tem ${fmtN(Math.floor(game.coins))}: ${falta(fmtN(Math.ceil(short)))}`
      : obraLonga(work)
        ? 'Adianta 1 hora da obra'
        : '200 moedas por minuto que falta';
  return html`
    <button id="oacMoe" class="btn sun" ?disabled=${short > 0} @click=${() => pay(work)}>
      ${ico('moeda')}<span>Pagar ${fmtN(price)} moedas<small>${small}</small></span>
    </button>
  `;
}

function pay(work: Work) {
  const price = obraPreco(work);
  if (!works.includes(work) || game.coins < price) panel.refresh();
  else {
    spend(price, 'Acelerar obra');
    panel.close();
    obraAvanca(work);
    sfx.coin();
    updateHUD();
    saveGame();
  }
}

/** Opens the window that offers to speed a building job up. */
export const obraJanAbre = hook((work: Work): void => {
  if (game.state !== 'playing' || netMode() === 'guest') return;
  if (!works.includes(work) || obraFalta(work) <= 1) return;
  shownKey = { kind: work.kind, ref: work.ref };
  panel.open();
});

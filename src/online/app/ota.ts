import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { saveGame } from '../../farm/page';
import { registerWindow } from '../../shell/panels';
import { reload } from '../../shell/profile/profile-panel';
import { APP, fromPlay } from './shell';

// In the app, the game must be up to date. The app's native shell downloads the new files, and this module shows the
// progress. Only after two failed updates may the player go on with the old version.

interface UpdateStep {
  title: string;
  text: string;
  /** progress in percent */
  bar: number;
  /** labels of the main button and of the one that closes the window; '' for none */
  go?: string;
  out?: string;
}

export const ota = {
  mode: 'ota' as 'ota' | 'apk-pergunta' | 'apk',
  fails: 0,
  /** the newest version; 0 when unknown */
  build: 0,
  shown: null as UpdateStep | null,
};

const box = document.createElement('div');
box.id = 'otaBox';
box.className = 'overlay';
box.hidden = true;
document.body.append(box);

let reportClosed = () => {};

function show(next: Partial<UpdateStep> | null) {
  ota.shown = next && { title: '', text: '', bar: 0, ...ota.shown, ...next };
  // the update may start during play: its window keeps the back key from the windows under it, and pauses the farm
  if (ota.shown && box.hidden) reportClosed = registerWindow({ close: () => {}, pauses: true });
  box.hidden = !ota.shown;
  if (!ota.shown) return reportClosed();
  const { title, text, bar, go, out } = ota.shown;
  const percent = clamp(Math.round(bar), 0, 100);
  render(
    html`
      <section class="panel" role="alertdialog" aria-modal="true" aria-labelledby="otaTitle">
        <header><h2 id="otaTitle">${title}</h2></header>
        <div class="panel-body">
          <img src="./img/icone-64.png" width="64" height="64" alt="" />
          <progress max="100" value=${percent} aria-label=${title}></progress>
          <p id="otaText" role="status">${text}</p>
          ${
            go || out
              ? html`<div class="choices">
                  ${go ? html`<button id="otaGo" class="btn big" @click=${main}>${go}</button>` : nothing}
                  ${out ? html`<button id="otaOut" class="btn plain" @click=${() => show(null)}>${out}</button>` : nothing}
                </div>`
              : nothing
          }
        </div>
      </section>
    `,
    box,
  );
  if (go) $('otaGo')?.focus({ preventScroll: true });
}

/** Shows a step that waits for the player. After two failures they may also play without the update. */
const showChoice = (title: string, text: string, go: string, bar = 0) =>
  show({ title, text, bar, go, out: ota.fails >= 2 ? 'Jogar sem atualizar' : '' });

/** Calls the native shell. If it throws, the update has failed. */
function ask(work: () => void) {
  try {
    work();
  } catch (error) {
    console.error(error);
    otaFim('falhou');
  }
}

/** Starts the update of the game's files. */
export function otaStart(build = 0): void {
  if (!APP) return;
  set(ota, { mode: 'ota', build });
  if (game.state !== 'menu') saveGame();
  const version = build ? ` da versão ${build}` : '';
  const text = `Buscando as novidades${version}…`;
  show({ title: 'Atualizando o jogo', text, bar: 3, go: '', out: '' });
  ask(() => APP?.atualizar());
}

function main() {
  if (ota.mode === 'ota') return otaStart(ota.build);
  ota.mode = 'apk';
  const [title, text] = fromPlay()
    ? ['Abrindo a Google Play', 'Um instante…']
    : ['Baixando o app novo', 'Começando…'];
  show({ title, text, bar: 2, go: '', out: '' });
  ask(() => APP?.baixarApk());
}

const MB = 1024 * 1024;
const size = (bytes: number) =>
  bytes >= MB
    ? `${(bytes / MB).toFixed(1).replace('.', ',')} MB`
    : `${Math.max(1, Math.round(bytes / 1024))} KB`;

function otaProgresso(done: number, total: number) {
  if (!ota.shown) return;
  if (!(total > 0)) return show({ bar: 10 });
  const what = ota.mode === 'apk' ? 'Baixando o app: ' : 'Baixando ';
  show({ bar: 5 + (95 * done) / total, text: `${what}${size(done)} de ${size(total)}` });
}

const FARM_SAFE_TEXT = 'sua fazenda continua salva.';
const TRY_AGAIN_TEXT = 'Confira a internet e tente de novo.';

/** What happens for each result that the native shell reports. */
const RESULT_HANDLERS: Record<string, () => void> = {
  ok: () => {
    const text = `Abrindo a versão nova… ${FARM_SAFE_TEXT}`;
    show({ title: 'Pronto!', text, bar: 100, go: '', out: '' });
    setTimeout(() => {
      try {
        APP?.reiniciar();
      } catch {
        reload();
      }
    }, 800);
  },
  igual: () => show(null),
  casca: () => {
    ota.mode = 'apk-pergunta';
    const changes = 'Esta versão traz mudanças no aplicativo.';
    const [text, go] = fromPlay()
      ? [`${changes} Atualize pela Google Play: ${FARM_SAFE_TEXT}`, 'Atualizar na Google Play']
      : [
          `${changes} Ele é baixado aqui mesmo e instala por cima: ${FARM_SAFE_TEXT}`,
          'Baixar e instalar',
        ];
    showChoice('Precisa do app novo', text, go);
  },
  loja: () => {
    ota.fails++;
    ota.mode = 'apk';
    showChoice(
      'Atualize pela Google Play',
      `Abrimos a página do jogo na Google Play. Atualize por lá e volte: ${FARM_SAFE_TEXT}`,
      'Abrir a loja de novo',
    );
  },
  instalar: () =>
    show({
      title: 'Quase lá!',
      bar: 100,
      go: 'Baixar e instalar de novo',
      out: '',
      text: 'Toque em "Instalar" na janela do Android. Se ele pedir, permita instalar o jogo. Fechou sem instalar? Toque abaixo.',
    }),
  navegador: () =>
    show({
      title: 'Baixando no navegador',
      go: 'Tentar de novo aqui',
      out: 'Fechar',
      text: 'Quando terminar, toque no arquivo para instalar por cima.',
    }),
};

function otaFim(result: string) {
  const handler = Object.hasOwn(RESULT_HANDLERS, result) ? RESULT_HANDLERS[result] : undefined;
  if (handler) return handler();
  ota.fails++;
  const playOn = ' Se estiver sem internet, dá para jogar nesta versão por enquanto.';
  const text = TRY_AGAIN_TEXT + (ota.fails >= 2 ? playOn : '');
  showChoice('Não deu para atualizar', text, 'Tentar de novo');
}

// the native shell calls these by name
if (APP) Object.assign(window, { otaProgresso, otaFim });

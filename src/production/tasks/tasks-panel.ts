import './tasks.css';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, setHidden, view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { gBox } from '../../engine/core/shapes';
import { everySeconds } from '../../engine/core/steps';
import { fmtN } from '../../engine/core/texts';
import { addIcons } from '../../engine/icons/factory';
import { ico } from '../../engine/icons/icons';
import { addPart, plainIcon } from '../../engine/icons/shaping';
import { smooth } from '../../engine/models/palette';
import { sfx } from '../../engine/sound/sfx';
import { isTutorialOn, toast } from '../../farm/page';
import { bindPanelKey } from '../../shell/controls/keys';
import { touch } from '../../shell/controls/touch';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { makePanel } from '../../shell/panels';
import { adaptTextToControls } from '../../shell/words';
import { renderGoal, XP_ICON } from '../goal-row';
import {
  rewardClaimed,
  tarefaClaim,
  tarefaDef,
  tarefaProg,
  tarefaPronta,
  tarefaState,
} from './tasks';

/** The last reward, and when it was claimed, in ms since the page was loaded. */
const lastReward = { xp: 0, coins: 0, claimedAt: -Infinity };
/** Time for which the panel shows the last reward, in ms. */
const REWARD_SHOWN_MS = 1600;

rewardClaimed.answer(({ xp, coins }) => {
  setFields(lastReward, { xp, coins, claimedAt: performance.now() });
});

/** Tasks that are marked as new while the panel is open, by their number. */
const newTaskNumbers = new Set<number>();

function renderTask(slotIndex: number) {
  const slot = tarefaState().act[slotIndex];
  const def = slot && tarefaDef(slot.i);
  if (!def) return nothing;
  if (!slot.seen) newTaskNumbers.add(slot.i);
  slot.seen = true;
  const { icon, title, hint, goal, xp, coins } = def;
  const buttonOrNote = tarefaPronta(slot)
    ? html`<button class="btn" data-task=${slotIndex} @click=${() => tarefaClaim({ k: slotIndex })}>Concluir</button>`
    : html`<small>Em andamento</small>`;
  return renderGoal({
    icon,
    title,
    text: hint(),
    progress: tarefaProg(def, slot),
    goal,
    xp,
    coins,
    buttonOrNote,
    ...(newTaskNumbers.has(slot.i) && { tag: 'Nova', isUrgent: true }),
  });
}

function footer() {
  const { n: claimedCount } = tarefaState();
  const showsReward = performance.now() - lastReward.claimedAt < REWARD_SHOWN_MS;
  return html`
    <p class="goals-foot tasks-foot">
      ${ico('prancheta', 's')}
      ${
        claimedCount
          ? html`<span><b>${fmtN(claimedCount)}</b> ${claimedCount === 1 ? 'tarefa concluída' : 'tarefas concluídas'}</span>`
          : html`<span>${adaptTextToControls('Termine uma tarefa e toque em')} <b>Concluir</b> para ganhar o prêmio</span>`
      }
      ${
        showsReward
          ? html`<b class="gain">+${lastReward.xp} ${XP_ICON} ${lastReward.coins ? html`+${lastReward.coins} ${ico('moeda', 's')}` : nothing}</b>`
          : nothing
      }
    </p>
  `;
}

const panel = makePanel({
  id: 'tasksPanel',
  title: 'Tarefas',
  icon: 'prancheta',
  draw: () => html`
    <div id="tasksBody" class="goals">${tarefaState().act.map((_, slotIndex) => renderTask(slotIndex))} ${footer()}</div>
  `,
});

function tarefaOpen(): void {
  if (isTutorialOn()) {
    toast('As tarefas começam depois do tutorial.');
    return;
  }
  newTaskNumbers.clear();
  panel.open();
}

bindPanelKey('t', panel.isOpen, tarefaOpen);

const countReadyTasks = () => (isTutorialOn() ? 0 : tarefaState().act.filter(tarefaPronta).length);
const countUnseenTasks = () =>
  isTutorialOn() ? 0 : tarefaState().act.filter((slot) => !slot.seen).length;

/** State of the tasks button and its tip after the last check of the tasks. */
const lastTaskCheck = {
  /** Number of tasks whose reward can be claimed. */
  readyCount: 0,
  /** Number shown on the tasks button. */
  badgeCount: 0,
  /** Layout of the page when the tip was last placed beside the tasks button. */
  pageLayout: '',
};
/** Seconds between two checks of the tasks. */
const TASK_CHECK_INTERVAL = 0.25;

HUD_BUTTONS.push({
  isHiddenOnVisits: true,
  id: 'taskBtn',
  label: 'Tarefas',
  icon: 'prancheta',
  shortcut: 'T',
  onPress: tarefaOpen,
  badge: () => lastTaskCheck.badgeCount,
});

const tip = document.createElement('p');
tip.id = 'taskTip';
tip.className = 'at-home';
tip.hidden = true;
tip.setAttribute('aria-hidden', 'true');
tip.addEventListener('click', tarefaOpen);
$('hud')?.append(tip);

/** Shows new players a tip beside the tasks button until they first open the list. */
function updateTip() {
  const { act } = tarefaState();
  const isVisible = game.state === 'playing' && !isTutorialOn() && act.every((slot) => !slot.seen);
  if (!isVisible && tip.hidden) return;
  setHidden(tip, !isVisible);
  const button = $('taskBtn');
  const layout = [
    view.width,
    view.height,
    touch.on,
    button?.parentElement?.childElementCount,
  ].join();
  // measuring the button is slow, so it is done only when the layout has changed
  if (!isVisible || !button || layout === lastTaskCheck.pageLayout) return;
  lastTaskCheck.pageLayout = layout;
  const { right, width, bottom } = button.getBoundingClientRect();
  tip.textContent = touch.on ? 'Tarefas novas! Toque aqui' : 'Tarefas novas! Clique aqui (T)';
  tip.style.translate = `${right - view.width}px ${bottom + 14}px`;
  tip.style.setProperty('--nose', `${width / 2 - 9}px`);
}

/** Checks the tasks, and notifies the player when one is ready to claim. */
export const tarefaFrame = everySeconds(TASK_CHECK_INTERVAL, () => {
  if (game.state === 'menu') return;
  updateTip();
  const readyCount = countReadyTasks();
  if (readyCount > lastTaskCheck.readyCount && game.state === 'playing') {
    toast('Tarefa pronta! Toque nas Tarefas para receber o prêmio.');
    sfx.pickup();
  }
  setFields(lastTaskCheck, { readyCount, badgeCount: readyCount || countUnseenTasks() });
  $('hud')?.classList.toggle('task-ready', readyCount > 0);
});

const buildClipboard = () =>
  plainIcon((group) => {
    const lineMaterial = smooth(0xb8a277);
    addPart(group, gBox(0.82, 1.1, 0.08), smooth(0xa8703e), [0, 0.55, 0]);
    addPart(group, gBox(0.68, 0.9, 0.04), smooth(0xfffaf0), [0, 0.5, 0.05]);
    addPart(group, gBox(0.32, 0.14, 0.1), smooth(0x9aa4ad), [0, 1.05, 0.05]);
    for (const [i, isTicked] of [true, true, false].entries()) {
      const y = 0.76 - i * 0.25;
      addPart(group, gBox(0.13, 0.13, 0.03), smooth(isTicked ? 0x5fae3c : 0xd9cba6), [
        -0.21,
        y,
        0.08,
      ]);
      addPart(group, gBox(0.32, 0.06, 0.03), lineMaterial, [0.1, y, 0.075]);
    }
  });

addIcons(() => [['prancheta', buildClipboard, [0.25, 0.2, 1]]]);

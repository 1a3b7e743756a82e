import './besta-panel.css';
import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { pointAbove } from '../../engine/core/points';
import { capitalize, falta, fmtExact, fmtN, plural } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { shake } from '../../engine/effects/shake';
import { ico } from '../../engine/icons/icons';
import { sfx } from '../../engine/sound/sfx';
import { playerLevel } from '../../engine/world/land';
import { give, have, missingText, take } from '../../farm/bag';
import { buildingArea, startWork, WORK_KINDS, workPct } from '../../farm/building/works';
import type { Building } from '../../farm/buildings';
import { buildLocked, buildLvl } from '../../farm/catalogue';
import { deed, listIndex } from '../../farm/deed';
import { XP } from '../../farm/experience';
import { ITEMS } from '../../farm/items';
import { reward, spend } from '../../farm/money';
import { newsTitle } from '../../farm/news';
import { toast } from '../../farm/page';
import { SPOT_KINDS } from '../../farm/use';
import { BUY } from '../../shell/market/goods';
import { makePanel } from '../../shell/panels';
import { MONEY_OUT } from '../../shell/profile/profile';
import { BESTA, bestaRow } from './turret-model';
import { bestaCap, bestaOf, bestaRebuild, bestaWork } from './turrets';

/** Price of one arrow in coins, and the maximum number of arrows bought at the turret at once. */
export const ARROW = { price: 3, buyN: 10 };

/** Price and required player level of each level from 2 on. */
export const BESTA_UP: Record<
  number,
  { cost: Record<string, number>; coins: number; lvl: number }
> = {
  2: { cost: { madeira: 60, ferro: 4 }, coins: 500, lvl: 14 },
  3: { cost: { madeira: 90, ferro: 10 }, coins: 1200, lvl: 17 },
  4: { cost: { madeira: 120, ferro: 20 }, coins: 2500, lvl: 20 },
};

ITEMS.flecha = {
  name: 'Flecha',
  sell: 0,
  cat: 'materiais',
  use: 'Munição da besta: toque nela para carregar',
};
MONEY_OUT.flechas = 'Flechas';
BUY.push({
  name: 'Flechas de besta',
  short: 'Flechas',
  icon: 'flecha',
  cat: 'fazenda',
  multi: true,
  price: () => ARROW.price,
  lockLvl: () => (buildLocked('besta') ? buildLvl('besta') : 0),
  lockTxt: () => `A besta libera no nível ${buildLvl('besta')}`,
  sub: () => `Munição da besta · você tem ${fmtN(have('flecha'))}`,
  buy: (n) => give('flecha', n),
});

// --- loading arrows ---

export const bestaLoad = deed(
  'bs-load',
  { id: listIndex, src: v.picklist(['bag', 'buy']) },
  ({ id, src }) => {
    const turret = bestaOf(id);
    if (!turret) return;
    const room = bestaCap(turret) - (turret.ammo ?? 0);
    if (room <= 0) {
      toast('A besta já está cheia de flechas.');
      return;
    }
    const paid = Math.floor(game.coins / ARROW.price);
    const n = Math.min(room, ...(src === 'bag' ? [have('flecha')] : [ARROW.buyN, paid]));
    if (n <= 0) {
      toast(
        src === 'bag'
          ? 'Você não tem flechas na mochila. Faça na Carpintaria ou compre no mercado.'
          : `Faltam moedas: cada flecha custa ${ARROW.price}.`,
      );
      return;
    }
    if (src === 'bag') take('flecha', n);
    else spend(n * ARROW.price, 'flechas', 'flechas');
    turret.ammo = (turret.ammo ?? 0) + n;
    sfx.plant();
    floatText(pointAbove(turret, 2.2), `+${plural(n, 'flecha', 'flechas')}`, 'info');
    toast(`Besta: +${plural(n, 'flecha', 'flechas')} (${turret.ammo}/${bestaCap(turret)}).`);
  },
);

// --- upgrades ---

/** Returns the reason why the turret can't be upgraded, as text, or '' if it can. */
function whyNotUpgrade(turret: Building): string {
  const up = BESTA_UP[turret.lvl + 1];
  if (!up) return 'A besta já está no nível máximo.';
  if (bestaWork(turret)) return 'A obra já está em andamento.';
  if (playerLevel() < up.lvl) return `Precisa do nível ${up.lvl} do jogador.`;
  const missing = missingText(up.cost);
  if (missing) return `${capitalize(falta(missing))}.`;
  return game.coins < up.coins ? `Faltam moedas: precisa de ${fmtN(up.coins)}.` : '';
}

export const bestaUpgrade = deed('bs-up', { id: listIndex }, ({ id }) => {
  const turret = bestaOf(id);
  if (!turret) return;
  const up = BESTA_UP[turret.lvl + 1];
  const why = whyNotUpgrade(turret);
  if (why || !up) {
    toast(why);
    return;
  }
  for (const [k, n] of Object.entries(up.cost)) take(k, n);
  spend(up.coins, 'obras', 'besta');
  startWork('besta', id);
});

WORK_KINDS.besta = {
  plan: (id) => {
    const at = buildingArea(id);
    return at && { ...at, total: 25, name: 'Besta' };
  },
  finish: ({ ref }) => {
    const turret = bestaOf(ref);
    if (!turret) return;
    turret.lvl = Math.min(4, turret.lvl + 1);
    bestaRebuild(turret);
    const { name, range, dmg, cap } = bestaRow(turret.lvl);
    burst(pointAbove(turret, 1), 0xa9773f, 26, 3, 4, 0.8);
    ringFx({ x: turret.x, y: 0, z: turret.z }, 0xfff3c4, 1, 3, 0.7);
    sfx.level();
    shake(0.2);
    reward('obras', XP.obra);
    newsTitle(
      `${name} pronta`,
      `Alcance ${fmtExact(range)} m · dano ${dmg} · guarda ${cap} flechas`,
    );
  },
};

// --- the panel ---

const shownTurret = { id: 0 };

/** Returns another row for loading the turret; upper layers fill it in. */
export const extraLoadingRow = hook((_b: Building): unknown => nothing);

export const panelRow = (
  icon: string,
  name: string,
  below: unknown,
  button: unknown = nothing,
) => html`
  <li>${ico(icon)}<div><b>${name}</b><small>${below}</small></div>${button}</li>
`;

const costChip = (icon: string, n: number, there: number) => html`
  <span class="cost ${there < n ? 'lacks' : ''}">${ico(icon, 's')}${there < n ? `${fmtN(there)}/${fmtN(n)}` : fmtN(n)}</span>
`;

function draw() {
  const turret = bestaOf(shownTurret.id);
  if (!turret) return nothing;
  const { id, lvl, ammo = 0 } = turret;
  const { range, dmg, cd, bolts, cap } = bestaRow(lvl);
  const next = BESTA[lvl + 1];
  const up = BESTA_UP[lvl + 1];
  const work = bestaWork(turret);
  const free = cap - ammo;
  const load = (src: 'bag' | 'buy', label: string, able: boolean) => html`
    <button class="btn plain" ?disabled=${!able || !!work} @click=${() => runAndRefresh(() => bestaLoad({ id, src }))}>${label}</button>
  `;
  return html`
    <div class="besta">
      <div id="bsInfo">
        <div class="meter ${ammo ? '' : 'empty'}" style="--full:${Math.round((100 * ammo) / cap)}%">
          ${ico('flecha')}<b>${ammo}<small>/${cap}</small></b><span>flechas na besta</span><i></i>
          <small>${ammo ? 'Cada tiro gasta uma flecha' : 'Sem flechas: ela não atira!'}</small>
        </div>
        <p class="facts">
          <span>Alcance <b>${fmtExact(range)} m</b></span><span>Dano <b>${dmg}</b></span>
          <span>Tiros <b>${bolts > 1 ? '2 por vez' : `1 a cada ${fmtExact(cd)} s`}</b></span>
        </p>
        <p>
          ${
            next
              ? `Próximo nível: ${next.name} · ${fmtExact(next.range)} m · dano ${next.dmg} · guarda ${next.cap}`
              : 'Nível máximo.'
          }
        </p>
      </div>
      <ul id="bsAct">
        ${extraLoadingRow(turret)}
        ${panelRow(
          'flecha',
          'Flechas da mochila',
          `Você tem ${fmtN(have('flecha'))} · faça na Carpintaria ou compre no mercado`,
          load('bag', 'Carregar', free > 0 && have('flecha') > 0),
        )}
        ${panelRow(
          'moeda',
          'Comprar flechas aqui',
          `${ARROW.price} moedas cada`,
          load(
            'buy',
            `Comprar ${Math.max(1, Math.min(ARROW.buyN, free))}`,
            free > 0 && game.coins >= ARROW.price,
          ),
        )}
        ${
          work && next
            ? panelRow(
                'martelo',
                `Melhorando para ${next.name}`,
                `Os construtores estão trabalhando: ${workPct(work)}%`,
              )
            : next && up
              ? panelRow(
                  `b_besta${lvl + 1}`,
                  `Melhorar para ${next.name}`,
                  html`
                    ${Object.entries(up.cost).map(([k, n]) => costChip(k, n, have(k)))}
                    ${costChip('moeda', up.coins, game.coins)}
                    ${playerLevel() < up.lvl ? html`<span class="cost lacks" title="Nível do jogador">Nv ${up.lvl}</span>` : nothing}
                  `,
                  html`<button class="btn" ?disabled=${whyNotUpgrade(turret) !== ''} @click=${() => runAndRefresh(() => bestaUpgrade({ id }))}>Melhorar</button>`,
                )
              : nothing
        }
      </ul>
    </div>
  `;
}

const shownLevel = () => bestaOf(shownTurret.id)?.lvl ?? 1;

const panel = makePanel({
  id: 'bestaPanel',
  title: () => `${bestaRow(shownLevel()).name} · nível ${shownLevel()}`,
  icon: () => (shownLevel() > 1 ? `b_besta${shownLevel()}` : 'b_besta'),
  draw,
});

function runAndRefresh(work: () => void) {
  work();
  panel.refresh();
}

SPOT_KINDS.besta = {
  use: (ref) => {
    shownTurret.id = Number(ref);
    if (bestaOf(shownTurret.id)) panel.open();
  },
  verb: 'Besta',
  half: 0.75,
};

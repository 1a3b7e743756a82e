import './turret-panel.css';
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
import { give, have, missingGoodsText, take } from '../../farm/bag';
import { findUpgradeTarget, startWork, WORK_KINDS, workPct } from '../../farm/building/works';
import type { Building } from '../../farm/buildings';
import { buildLocked, buildLvl } from '../../farm/catalogue';
import { deed, wholeNumberSchema } from '../../farm/deed';
import { XP } from '../../farm/experience';
import { ITEMS } from '../../farm/items';
import { reward, spend } from '../../farm/money';
import { showNewsBanner } from '../../farm/news';
import { toast } from '../../farm/page';
import { SPOT_KINDS } from '../../farm/use';
import { BUY } from '../../shell/market/goods';
import { makePanel } from '../../shell/panels';
import { BESTA, turretLevel } from './turret-model';
import { bestaCap, bestaOf, bestaRebuild, bestaWork } from './turrets';

/** Price of one arrow in coins, and the maximum number of arrows bought at the turret at once. */
export const ARROW = { price: 3, maxBuyCount: 10 };

/** Price of upgrading a turret to each level from 2 on, and the player level required. */
export const BESTA_UP: Record<
  number,
  { cost: Record<string, number>; coins: number; requiredLevel: number }
> = {
  2: { cost: { madeira: 60, ferro: 4 }, coins: 500, requiredLevel: 14 },
  3: { cost: { madeira: 90, ferro: 10 }, coins: 1200, requiredLevel: 17 },
  4: { cost: { madeira: 120, ferro: 20 }, coins: 2500, requiredLevel: 20 },
};

ITEMS.flecha = {
  name: 'Flecha',
  sell: 0,
  backpackTab: 'materiais',
  description: 'Munição da besta: toque nela para carregar',
};
BUY.push({
  name: 'Flechas de besta',
  shortName: 'Flechas',
  icon: 'flecha',
  category: 'fazenda',
  canBuySeveral: true,
  price: () => ARROW.price,
  lockLvl: () => (buildLocked('besta') ? buildLvl('besta') : 0),
  lockedText: () => `A besta libera no nível ${buildLvl('besta')}`,
  description: () => `Munição da besta · você tem ${fmtN(have('flecha'))}`,
  buy: (count) => give('flecha', count),
});

// --- loading arrows ---

/** Loads a turret with arrows from the backpack, or with arrows bought on the spot. */
export const bestaLoad = deed(
  'bs-load',
  { id: wholeNumberSchema, src: v.picklist(['bag', 'buy']) },
  ({ id, src: source }) => {
    const turret = bestaOf(id);
    if (!turret) return;
    const freeSpace = bestaCap(turret) - (turret.ammo ?? 0);
    if (freeSpace <= 0) {
      toast('A besta já está cheia de flechas.');
      return;
    }
    const affordableCount = Math.floor(game.coins / ARROW.price);
    const count = Math.min(
      freeSpace,
      ...(source === 'bag' ? [have('flecha')] : [ARROW.maxBuyCount, affordableCount]),
    );
    if (count <= 0) {
      toast(
        source === 'bag'
          ? 'Você não tem flechas na mochila. Faça na Carpintaria ou compre no mercado.'
          : `Faltam moedas: cada flecha custa ${ARROW.price}.`,
      );
      return;
    }
    if (source === 'bag') take('flecha', count);
    else spend(count * ARROW.price, 'flechas', 'flechas');
    turret.ammo = (turret.ammo ?? 0) + count;
    sfx.plant();
    floatText(pointAbove(turret, 2.2), `+${plural(count, 'flecha', 'flechas')}`, 'info');
    toast(`Besta: +${plural(count, 'flecha', 'flechas')} (${turret.ammo}/${bestaCap(turret)}).`);
  },
);

// --- upgrades ---

/** Returns the reason why the turret can't be upgraded, as text, or '' if it can. */
function whyNotUpgrade(turret: Building): string {
  const upgrade = BESTA_UP[turret.lvl + 1];
  if (!upgrade) return 'A besta já está no nível máximo.';
  if (bestaWork(turret)) return 'A obra já está em andamento.';
  if (playerLevel() < upgrade.requiredLevel)
    return `Precisa do nível ${upgrade.requiredLevel} do jogador.`;
  const missing = missingGoodsText(upgrade.cost);
  if (missing) return `${capitalize(falta(missing))}.`;
  return game.coins < upgrade.coins ? `Faltam moedas: precisa de ${fmtN(upgrade.coins)}.` : '';
}

/** Pays for a turret's next level, and starts the work on it. */
export const bestaUpgrade = deed('bs-up', { id: wholeNumberSchema }, ({ id }) => {
  const turret = bestaOf(id);
  if (!turret) return;
  const upgrade = BESTA_UP[turret.lvl + 1];
  const reason = whyNotUpgrade(turret);
  if (reason || !upgrade) {
    toast(reason);
    return;
  }
  for (const [item, count] of Object.entries(upgrade.cost)) take(item, count);
  spend(upgrade.coins, 'obras', 'besta');
  startWork('besta', id);
});

WORK_KINDS.besta = {
  plan: (id) => {
    const upgradeTarget = findUpgradeTarget(id);
    return upgradeTarget && { ...upgradeTarget, duration: 25, name: 'Besta' };
  },
  finish: ({ targetId }) => {
    const turret = bestaOf(targetId);
    if (!turret) return;
    turret.lvl = Math.min(4, turret.lvl + 1);
    bestaRebuild(turret);
    const { name, range, damage, cap: capacity } = turretLevel(turret.lvl);
    burst(pointAbove(turret, 1), 0xa9773f, 26, 3, 4, 0.8);
    ringFx({ x: turret.x, y: 0, z: turret.z }, 0xfff3c4, 1, 3, 0.7);
    sfx.level();
    shake(0.2);
    reward('obras', XP.obra);
    showNewsBanner(
      `${name} pronta`,
      `Alcance ${fmtExact(range)} m · dano ${damage} · guarda ${capacity} flechas`,
    );
  },
};

// --- the panel ---

/** The turret whose panel is open. */
const shownTurret = { id: 0 };

/** Returns rows that other modules add to the turret's panel, for example to get arrows for watching an ad. */
export const extraTurretPanelRows = hook((_turret: Building): unknown => nothing);

export const turretPanelRow = (
  icon: string,
  name: string,
  detail: unknown,
  button: unknown = nothing,
) => html`
  <li>${ico(icon)}<div><b>${name}</b><small>${detail}</small></div>${button}</li>
`;

const costChip = (icon: string, count: number, available: number) => html`
  <span class="cost ${available < count ? 'lacks' : ''}">${ico(icon, 's')}${available < count ? `${fmtN(available)}/${fmtN(count)}` : fmtN(count)}</span>
`;

function draw() {
  const turret = bestaOf(shownTurret.id);
  if (!turret) return nothing;
  const { id, lvl, ammo = 0 } = turret;
  const { range, damage, cooldown, bolts: arrowsPerShot, cap: capacity } = turretLevel(lvl);
  const nextLevel = BESTA[lvl + 1];
  const upgrade = BESTA_UP[lvl + 1];
  const work = bestaWork(turret);
  const freeSpace = capacity - ammo;
  const loadButton = (source: 'bag' | 'buy', label: string, isPossible: boolean) => html`
    <button class="btn plain" data-quick ?disabled=${!isPossible || !!work} @click=${() => bestaLoad({ id, src: source })}>${label}</button>
  `;
  return html`
    <div class="besta">
      <div id="bsInfo">
        <div class="meter ${ammo ? '' : 'empty'}" style="--full:${Math.round((100 * ammo) / capacity)}%">
          ${ico('flecha')}<b>${ammo}<small>/${capacity}</small></b><span>flechas na besta</span><i></i>
          <small>${ammo ? 'Cada tiro gasta uma flecha' : 'Sem flechas: ela não atira!'}</small>
        </div>
        <p class="facts">
          <span>Alcance <b>${fmtExact(range)} m</b></span><span>Dano <b>${damage}</b></span>
          <span>Tiros <b>${arrowsPerShot > 1 ? '2 por vez' : `1 a cada ${fmtExact(cooldown)} s`}</b></span>
        </p>
        <p>
          ${
            nextLevel
              ? `Próximo nível: ${nextLevel.name} · ${fmtExact(nextLevel.range)} m · dano ${nextLevel.damage} · guarda ${nextLevel.cap}`
              : 'Nível máximo.'
          }
        </p>
      </div>
      <ul id="bsAct">
        ${extraTurretPanelRows(turret)}
        ${turretPanelRow(
          'flecha',
          'Flechas da mochila',
          `Você tem ${fmtN(have('flecha'))} · faça na Carpintaria ou compre no mercado`,
          loadButton('bag', 'Carregar', freeSpace > 0 && have('flecha') > 0),
        )}
        ${turretPanelRow(
          'moeda',
          'Comprar flechas aqui',
          `${ARROW.price} moedas cada`,
          loadButton(
            'buy',
            `Comprar ${Math.max(1, Math.min(ARROW.maxBuyCount, freeSpace))}`,
            freeSpace > 0 && game.coins >= ARROW.price,
          ),
        )}
        ${
          work && nextLevel
            ? turretPanelRow(
                'martelo',
                `Melhorando para ${nextLevel.name}`,
                `Os construtores estão trabalhando: ${workPct(work)}%`,
              )
            : nextLevel && upgrade
              ? turretPanelRow(
                  `b_besta${lvl + 1}`,
                  `Melhorar para ${nextLevel.name}`,
                  html`
                    ${Object.entries(upgrade.cost).map(([item, count]) => costChip(item, count, have(item)))}
                    ${costChip('moeda', upgrade.coins, game.coins)}
                    ${playerLevel() < upgrade.requiredLevel ? html`<span class="cost lacks" title="Nível do jogador">Nv ${upgrade.requiredLevel}</span>` : nothing}
                  `,
                  html`<button class="btn" ?disabled=${whyNotUpgrade(turret) !== ''} @click=${() => bestaUpgrade({ id })}>Melhorar</button>`,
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
  title: () => `${turretLevel(shownLevel()).name} · nível ${shownLevel()}`,
  icon: () => (shownLevel() > 1 ? `b_besta${shownLevel()}` : 'b_besta'),
  draw,
  isObsolete: () => !bestaOf(shownTurret.id),
});

SPOT_KINDS.besta = {
  use: (buildingId) => {
    shownTurret.id = Number(buildingId);
    if (bestaOf(shownTurret.id)) panel.open();
  },
  buttonLabel: 'Besta',
  halfWidth: 0.75,
};

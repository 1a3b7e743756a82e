import * as v from 'valibot';
import { GAME_BUILD } from '../../engine/core/build-number';
import { integer, listSkippingInvalid, text } from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { net } from '../../online/net';
import { profile } from '../../shell/profile/profile';

// The simplified farm of a simulated player. It consists of its owner and a list of marks, one for each thing that
// players have done on it. If a mark is missing later, the test knows that progress was lost.
//
// `world.ts` loads this module instead of `main/saved/sections.ts`, `online/together/ledger.ts` and `live/windows.ts`,
// so it exports the same names as they do.

/** The player at this page. Each player has a level of their own, by which tests recognise the player's farm. */
export const player = { name: '', lvl: 0 };

export const farm = {
  /** the player who started it */
  owner: { ...player },
  /**
   * a mark for each thing that a player did: "Ana7.98" is the player's name, a number and the game's version. The
   * mark of a purchase ends with the purchase's key.
   */
  actionMarks: [] as string[],
};

/** False if a newer version of the game has made this mark. Such marks are dropped on loading, like unknown data. */
const isFromKnownVersion = (mark: string) =>
  Number.parseInt(mark.split('.')[1] ?? '', 10) <= GAME_BUILD;

/** The saved fields. Day and time follow from the number of marks. */
const SECTIONS = [
  [
    'day',
    section({ read: integer(1), write: () => 1 + (farm.actionMarks.length >> 1), load: () => {} }),
  ],
  ['t', section({ read: integer(), write: () => farm.actionMarks.length & 1, load: () => {} })],
  [
    'profile',
    section({
      read: v.object({
        name: text(20),
        lvl: integer(),
        lojaTok: v.optional(listSkippingInvalid(text(40))),
      }),
      write: () => ({ ...farm.owner, lojaTok: profile.lojaTok }),
      load({ lojaTok, ...savedOwner } = { ...player }) {
        profile.lojaTok = lojaTok;
        setFields(farm, { owner: savedOwner });
      },
    }),
  ],
  [
    'marks',
    section({
      read: listSkippingInvalid(text(60)),
      write: () => farm.actionMarks,
      load: (marks = []) => void setFields(farm, { actionMarks: marks.filter(isFromKnownVersion) }),
    }),
  ],
];
export const sections = () => SECTIONS;

/**
 * Adds a mark for a purchase or gift that was delivered. In the real game, the shop calls a function of this name to
 * note the coins in the ledger.
 */
export function cashNote(): void {
  const markNumber = 1e6 + Math.floor(1e9 * Math.random());
  const farmName = net.room ? `${net.room.owner}sala` : farm.owner.name;
  farm.actionMarks.push(`${farmName}${markNumber}.${GAME_BUILD} ${profile.lojaTok?.at(-1)}`);
}

/** Windows that the game opens without a press of the player. */
export const AUTO_OPENING_WINDOWS: { loja?: { isDue(): boolean; open(): void } } = {};

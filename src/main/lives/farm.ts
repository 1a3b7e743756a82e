import * as v from 'valibot';
import { GAME_BUILD } from '../../engine/core/build-number';
import { integer, lenientList, text } from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { net } from '../../online/net';
import { profile } from '../../shell/profile/profile';

// The farm of a simulated player, which contains only its owner and a list of what the player has done. `world.ts` loads
// this module instead of `main/saved/sections.ts`, `online/together/ledger.ts` and `live/windows.ts`. So the exports
// below have the names that those modules give to theirs.

/** The player at this page. The level identifies the farm where the player's name isn't saved. */
export const player = { name: '', lvl: 0 };

export const farm = {
  /** the player who started it */
  owner: { ...player },
  /** one entry for everything done: "Ana7.98" is the player's name, a number and the game's version; a purchase's key may follow */
  deedMarks: [] as string[],
};

/** False if a newer version of the game has written this entry, which is then dropped, like unknown data of real farms. */
const isFromKnownVersion = (mark: string) =>
  Number.parseInt(mark.split('.')[1] ?? '', 10) <= GAME_BUILD;

/** The saved fields. Day and time follow from the number of entries in `deedMarks`. */
const SECTIONS = [
  [
    'day',
    section({ read: integer(1), write: () => 1 + (farm.deedMarks.length >> 1), load: () => {} }),
  ],
  ['t', section({ read: integer(), write: () => farm.deedMarks.length & 1, load: () => {} })],
  [
    'profile',
    section({
      read: v.object({
        name: text(20),
        lvl: integer(),
        lojaTok: v.optional(lenientList(text(40))),
      }),
      write: () => ({ ...farm.owner, lojaTok: profile.lojaTok }),
      load({ lojaTok, ...savedOwner } = { ...player }) {
        profile.lojaTok = lojaTok;
        set(farm, { owner: savedOwner });
      },
    }),
  ],
  [
    'marks',
    section({
      read: lenientList(text(60)),
      write: () => farm.deedMarks,
      load: (marks = []) => void set(farm, { deedMarks: marks.filter(isFromKnownVersion) }),
    }),
  ],
];
export const sections = () => SECTIONS;

/** Adds an entry for a purchase or gift that has arrived. The shop calls this once for each. */
export function cashNote(): void {
  const markNumber = 1e6 + Math.floor(1e9 * Math.random());
  const farmName = net.room ? `${net.room.owner}sala` : farm.owner.name;
  farm.deedMarks.push(`${farmName}${markNumber}.${GAME_BUILD} ${profile.lojaTok?.at(-1)}`);
}

/** Windows that open by themselves. */
export const AUTO_WINDOWS: { loja?: { isDue(): boolean; open(): void } } = {};

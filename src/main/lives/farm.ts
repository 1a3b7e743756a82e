import * as v from 'valibot';
import { GAME_BUILD } from '../../engine/core/build-number';
import { rows, text, whole } from '../../engine/core/outside';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { net } from '../../online/net';
import { profile } from '../../shell/profile/profile';

// A farm as the lives know it: whose it is, and what he has done there. It takes the place of all others' sections,
// and of what the shop needs beside them.

/** Who sits at this page. His level tells whose farm it is where no name stands. */
export const player = { name: '', lvl: 0 };

export const farm = {
  /** who began it */
  farmer: { ...player },
  /** what he has done: "Ana7.98", with the version in which he did it, and what came to him by that, if it did */
  marks: [] as string[],
};

/** An older version doesn't know what came later, and leaves it out. */
const known = (mark: string) => Number.parseInt(mark.split('.')[1] ?? '', 10) <= GAME_BUILD;

const SECTIONS = [
  ['day', section({ read: whole(1), write: () => 1 + (farm.marks.length >> 1), load: () => {} })],
  ['t', section({ read: whole(), write: () => farm.marks.length & 1, load: () => {} })],
  [
    'profile',
    section({
      read: v.object({ name: text(20), lvl: whole(), lojaTok: v.optional(rows(text(40))) }),
      write: () => ({ ...farm.farmer, lojaTok: profile.lojaTok }),
      load({ lojaTok, ...farmer } = { ...player }) {
        profile.lojaTok = lojaTok;
        set(farm, { farmer });
      },
    }),
  ],
  [
    'marks',
    section({
      read: rows(text(60)),
      write: () => farm.marks,
      load: (marks = []) => void set(farm, { marks: marks.filter(known) }),
    }),
  ],
];
export const sections = () => SECTIONS;

/** What was bought or given has come: the shop notes it for the cash book, once each time. */
export function cashNote(): void {
  const n = 1e6 + Math.floor(1e9 * Math.random());
  const whose = net.room ? `${net.room.owner}sala` : farm.farmer.name;
  farm.marks.push(`${whose}${n}.${GAME_BUILD} ${profile.lojaTok?.at(-1)}`);
}

/** Windows that open by themselves. */
export const CALLERS: { loja?: { due(): boolean; open(): void } } = {};

import * as v from 'valibot';
import { GAME_BUILD } from '../../engine/core/build-number';
import { rows, text, whole } from '../../engine/core/outside';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';

// A farm as the lives know it: whose it is, and what he has done there. It takes the place of all others' sections.

/** Who sits at this page. His level tells whose farm it is where no name stands. */
export const player = { name: '', lvl: 0 };

export const farm = {
  /** who began it */
  farmer: { ...player },
  /** what he has done: "Ana7.98", with the version in which he did it */
  marks: [] as string[],
};

/** An older version doesn't know what came later, and leaves it out. */
const known = (mark: string) => Number(mark.split('.')[1]) <= GAME_BUILD;

const SECTIONS = [
  ['day', section({ read: whole(1), write: () => 1 + (farm.marks.length >> 1), load: () => {} })],
  ['t', section({ read: whole(), write: () => farm.marks.length & 1, load: () => {} })],
  [
    'profile',
    section({
      read: v.object({ name: text(20), lvl: whole() }),
      write: () => farm.farmer,
      load: (farmer = { ...player }) => void set(farm, { farmer }),
    }),
  ],
  [
    'marks',
    section({
      read: rows(text(20)),
      write: () => farm.marks,
      load: (marks = []) => void set(farm, { marks: marks.filter(known) }),
    }),
  ],
];
export const sections = () => SECTIONS;

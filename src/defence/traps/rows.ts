import { BUILD_CATS, BUILDS, type BuildDef } from '../../farm/catalogue';

/** How a trap fights. */
export type TrapKind = 'stakes' | 'net' | 'pit' | 'salt' | 'shoe';

declare module '../../farm/catalogue' {
  interface BuildDef {
    /** it is a trap, and how it fights */
    trap?: TrapKind;
    /** uses of a new net or pit, or how much stakes and salt bear; 0: it never wears */
    dur?: number;
  }
}

const trap = (row: BuildDef & { trap: TrapKind; dur: number }): BuildDef => ({
  cat: 'armadilhas',
  outside: true,
  ...row,
});

BUILDS.arm_estacas = trap({
  name: 'Estacas afiadas',
  trap: 'stakes',
  dur: 220,
  w: 3.2,
  d: 0.9,
  cost: { madeira: 40 },
  coins: 60,
  lvl: 4,
  perLand: [12, 4],
  work: 8,
  desc: 'Fileira de estacas pontudas: quem encosta se fura. Barreira sólida; vai se gastando',
  ready: ['Estacas prontas', 'Quem encostar vai se furar'],
});
BUILDS.arm_rede = trap({
  name: 'Rede de cipó',
  trap: 'net',
  dur: 2,
  w: 2,
  d: 2,
  cost: { madeira: 20, gosma: 8 },
  coins: 80,
  lvl: 5,
  perLand: [8, 2],
  work: 8,
  desc: 'Prende por uns segundos quem pisar (2 usos). Não pega o que flutua',
  ready: ['Rede armada', 'Prende quem pisar'],
});
BUILDS.arm_buraco = trap({
  name: 'Buraco com estacas',
  trap: 'pit',
  dur: 3,
  w: 1.8,
  d: 1.8,
  cost: { madeira: 60, pedra: 10 },
  coins: 120,
  lvl: 6,
  perLand: [8, 2],
  work: 12,
  desc: 'Quem cair leva 30 de dano e fica preso (3 usos). Não pega o que flutua',
  ready: ['Buraco pronto', 'Quem cair fica preso e se fura'],
});
BUILDS.arm_sal = trap({
  name: 'Linha de sal',
  trap: 'salt',
  dur: 100,
  w: 2.8,
  d: 0.8,
  cost: { pedra: 20 },
  coins: 200,
  lvl: 8,
  perLand: [8, 2],
  work: 8,
  desc: 'Alma penada e fogo-fátuo não passam: são empurrados e queimam. Vai se gastando',
  ready: ['Linha de sal pronta', 'Os espíritos não passam daqui'],
});
BUILDS.arm_ferradura = trap({
  name: 'Ferradura da sorte',
  trap: 'shoe',
  dur: 0,
  w: 1,
  d: 1,
  cost: { madeira: 30, ferro: 4 },
  coins: 400,
  lvl: 10,
  perLand: [4, 1],
  work: 14,
  desc: 'A 5 m as assombrações ficam lentas e as que flutuam não chegam ao poste. Não se gasta',
  ready: ['Ferradura pendurada', 'As assombrações ficam lentas por perto'],
});

BUILD_CATS.splice(5, 0, ['armadilhas', 'Armadilhas', 'b_arm_buraco']);

import { addLines } from './lines';

/** What everybody who works on the farm can say; a voice says only what its trade asks for. */
const EQUIPE = {
  racao_pronta: 'Terminei a ração! Pode vir buscar.',
  flechas_prontas: 'As flechas tão prontas! Vem pegar.',
  adubo_pronto: 'O adubo tá pronto! Pode vir buscar.',
  machado_pronto: 'Seu machado tá prontinho! Pode vir buscar.',
  picareta_pronta: 'Sua picareta tá prontinha! Pode vir buscar.',
  enxada_pronta: 'Sua enxada tá prontinha! Pode vir buscar.',
  martelo_pronto: 'Seu martelo tá prontinho! Pode vir buscar.',
  espada_pronta: 'Sua espada tá prontinha! Pode vir buscar.',
  ferramenta_pronta: 'Sua ferramenta tá prontinha! Pode vir buscar.',
  comeco1: 'Pode deixar, já vou começar!',
  comeco2: 'Deixa comigo, pode ficar tranquilo!',
  job_agricultura: 'Pode deixar, vou cuidar da horta!',
  job_animais: 'Deixa comigo, vou cuidar dos bichos!',
  job_madeira: 'Vou buscar lenha no mato!',
  job_pedra: 'Vou lá quebrar umas pedras!',
  job_mina: 'Vou lá na mina buscar minério!',
  job_pesca: 'Oba, vou pescar no lago!',
  job_caca: 'Vou lá no mato caçar cervo!',
  job_vigia: 'Pode deixar, de noite eu vigio a fazenda!',
  job_folga: 'Oba, folga! Vou descansar um pouco.',
  p_sem_canteiros: 'Não tem canteiro pra plantar! Ara a terra com a enxada.',
  p_sem_sementes: 'Acabaram as sementes! Compra mais no mercado.',
  p_horta_ok: 'A horta tá em dia. Agora é esperar crescer.',
  p_sem_racao: 'Acabou a ração! Compra no mercado ou faz no celeiro.',
  p_sem_arvores: 'Não achei árvore grande por perto. Vou esperar crescer.',
  p_sem_pedras: 'Não tem mais pedra por perto. Vou esperar voltar.',
  p_sem_cervos: 'Não tem nenhum cervo por perto.',
  p_pier_cheio: 'O píer tá cheio, vou esperar a minha vez.',
  p_fome: 'Tô com fome! Põe comida na cozinha, por favor.',
  p_folga: 'Hoje é meu dia de folga!',
  p_parado: 'Tô sem nada pra fazer agora.',
  vigia_ve: 'Tem assombração aqui! Deixa comigo!',
  vigia_caiu: 'Ai... não aguentei. Vou pra casa.',
};
type Line = keyof typeof EQUIPE;

const begins: Line[] = ['comeco1', 'comeco2'];
const tools: Line[] = [
  'machado_pronto',
  'picareta_pronta',
  'enxada_pronta',
  'martelo_pronto',
  'espada_pronta',
  'ferramenta_pronta',
];

/** Each trade by the stem of its voices, with its lines. */
const TRADES: Record<string, Line[]> = {
  carp: [...begins, 'flechas_prontas', ...tools],
  moleiro: [...begins, 'racao_pronta'],
  compost: [...begins, 'adubo_pronto'],
  ferreiro: [...begins, ...tools],
};
const helpers = (Object.keys(EQUIPE) as Line[]).filter((id) => /^(job|p|vigia)_/.test(id));

const only = (ids: Line[]) => Object.fromEntries(ids.map((id) => [id, EQUIPE[id]]));
for (const [stem, ids] of Object.entries(TRADES)) {
  for (const end of ['m', 'f']) addLines(`${stem}_${end}`, only(ids));
}
for (const n of [1, 2, 3]) {
  for (const end of ['m', 'f']) addLines(`trab${n}${end}`, only(helpers));
}

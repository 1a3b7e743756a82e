import { addLines } from './lines';

/** Lines of everybody who works on the farm. Each voice gets only the lines of its trade. */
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
  p_sem_sementes: 'Acabaram as sementes da estação! Compra mais no mercado.',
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
type StaffLine = keyof typeof EQUIPE;

const startLines: StaffLine[] = ['comeco1', 'comeco2'];
const toolLines: StaffLine[] = [
  'machado_pronto',
  'picareta_pronta',
  'enxada_pronta',
  'martelo_pronto',
  'espada_pronta',
  'ferramenta_pronta',
];

/** Lines of each trade, by the first part of its voices' names. */
const TRADES: Record<string, StaffLine[]> = {
  carp: [...startLines, 'flechas_prontas', ...toolLines],
  moleiro: [...startLines, 'racao_pronta'],
  compost: [...startLines, 'adubo_pronto'],
  ferreiro: [...startLines, ...toolLines],
};
const workerLines = (Object.keys(EQUIPE) as StaffLine[]).filter((id) => /^(job|p|vigia)_/.test(id));

const selectLines = (ids: StaffLine[]) => Object.fromEntries(ids.map((id) => [id, EQUIPE[id]]));
for (const [voiceStem, ids] of Object.entries(TRADES)) {
  for (const suffix of ['m', 'f']) addLines(`${voiceStem}_${suffix}`, selectLines(ids));
}
for (const voiceNumber of [1, 2, 3]) {
  for (const suffix of ['m', 'f'])
    addLines(`trab${voiceNumber}${suffix}`, selectLines(workerLines));
}

import { addLines } from '../../places/speech/lines';

// Voice lines of Saturnino: young and lively, calls everybody "chefia" (boss).

addLines('saturnino', {
  chama: 'Ô, chefia! Chega mais, vem ver que peixe bonito!',
  oi1: 'Opa, chefia! Tudo certo?',
  oi2: 'E aí! Olha o peixe fresquinho!',
  apres1:
    'Prazer, eu sou o Saturnino, o peixeiro da mina! O pessoal sai de lá com uma fome danada.',
  apres2: 'Pescou alguma coisa? Traz pra mim, que eu pago um pouquinho mais que o mercado!',
  papo1: 'Hoje a mina tá cheia de gente. Daqui a pouco sai todo mundo querendo peixe!',
  papo2: 'Peixe bom eu compro na hora, chefia. É pesar e pagar!',
  papo3: 'Os mineiros ainda falam daquele peixe assado. Você salvou a minha banca!',
  g1: 'Deixa eu ver o que você pescou!',
  g2: 'Peixe fresco eu pago melhor que o mercado, pode confiar.',
  g3: 'Opa! Hoje a banca tá precisando de peixe.',
  vende1: 'Valeu, chefia! Esse vai direto pro gelo.',
  vende2: 'Que peixe bonito! Obrigado, viu?',
  cheia: 'Por hoje a banca tá cheia. Volta amanhã que eu compro mais!',
  tchau: 'Falou, chefia! Boa pescaria!',
  px_of1: 'Chefia, me salva! Os mineiros pediram peixe assado pra hoje, e a banca tá quase vazia.',
  px_of2: 'Me arruma cinco lambaris e três tilápias? Eu pago bem, palavra de peixeiro!',
  px_volta: 'E aí, chefia, vai me ajudar com o peixe dos mineiros?',
  combinado: 'Fechado! Os dois você pesca no píer do lago. Eu fico te esperando aqui.',
  recusa: 'Sem problema, chefia. Se mudar de ideia, eu tô aqui na banca.',
  px_lembra: 'Ainda tô esperando os cinco lambaris e as três tilápias, chefia.',
  ja_tem: 'Opa, você trouxe tudo! Deixa eu ver esses peixes.',
  px_fim: 'Fresquinhos! Hoje tem peixe assado na mina. Toma, chefia, você merece!',
  sem_vara: 'Pra isso você precisa de uma vara de pescar. Tem no mercado, junto das ferramentas.',
  ocupado: 'Você já tá com um serviço, chefia. Termina esse primeiro, depois a gente conversa!',
});

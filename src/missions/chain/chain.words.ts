import { addLines } from '../../places/speech/lines';

addLines('tonico', {
  combinado: 'Combinado, vizinho! Fico te esperando.',
  sem_pressa: 'Sem pressa, vizinho. Quando quiser, é só me chamar!',
  ja_tem: 'Opa, você já trouxe tudo! Deixa eu pegar aqui.',
  rede_of1: 'Vizinho, que azar! Minha rede de pesca rasgou todinha na última viagem.',
  rede_of2:
    'Com doze madeiras e quatro fardos de palha eu faço uma rede nova, das fortes. Você me arruma?',
  rede_lembra: 'Ainda tô esperando as doze madeiras e as quatro palhas, vizinho.',
  rede_fim: 'Olha que beleza! Essa rede nem tubarão rasga. Toma, isso é pela ajuda!',
  enc_of1: 'A Dona Lourdes, lá do porto, me pediu ovos e cenouras pro bolinho de peixe dela.',
  enc_of2:
    'Leva seis ovos e quatro cenouras pra ela? Quando tiver tudo, vai no meu píer, na praia, e toca no barco: eu te levo.',
  enc_lembra:
    'Os ovos e as cenouras são pra Dona Lourdes, no porto. É só ir no meu píer e tocar no barco!',
  cap_tonico:
    'Pregos de ferro com ponta de ouro, feitos pelo Capitão Bento? Então o capitão sabe do barco do meu avô!',
  ilha_of1:
    'Vizinho, a carta do meu avô tem um mapa atrás: é uma ilha! E o barco dele tá escondido num cais secreto.',
  ilha_of2: 'Com esses pregos o barco fica novo de novo. Vem comigo, que eu te mostro o caminho!',
  ilha_segue: 'Por aqui, vizinho! Não fica pra trás!',
  ilha_porta: 'É esta porta aqui. Ela leva pro cais escondido do meu avô. Pode entrar!',
  ilha_barco: 'Olha lá o barco do meu avô! Sobe, que eu levo a gente.',
  ilha_chegou: 'Chegamos! É a ilha da carta. O baú deve tá perto da cabana.',
  ilha_bau: 'O tesouro do meu avô é seu, vizinho. Sozinho eu nunca ia chegar até aqui.',
  ilha_papo: 'A porta do cais escondido tá sempre aberta pra você. A ilha é sua também!',
  ilha_papo2: 'Essa ilha tá ficando cada dia mais bonita.',
  rep1_of:
    'A cabana do vovô ficou sem telhado. Com vinte madeiras e dez palhas eu faço um novinho!',
  rep2_of:
    'Agora faltam as paredes e a porta: trinta madeiras e seis ferros, que aqui o vento é forte.',
  rep3_of: 'O cais da ilha tá caindo aos pedaços. Me traz vinte e cinco madeiras e quatro cobres?',
  rep4_of:
    'Que tal um fogão de pedra pro peixe e uma cisterna pra água da chuva? Quinze pedras e três cobres.',
  rep5_of:
    'Deixei o melhor pro fim: um ranchinho de pesca! Vinte madeiras e dois ouros, e a gente pega caranguejo de rede.',
  rep_lembra: 'Ainda falta material pra obra. Quando tiver tudo, me traz aqui na ilha.',
  rep_obra: 'Isso! Agora deixa comigo, que eu vou martelando.',
  rep_pronto: 'Pronto! Ficou bonito, né? O vovô ia ficar orgulhoso.',
  rede_explica:
    'O ranchinho tá pronto! Joga a rede na água, na ponta do cais, e espera: vem caranguejo, e às vezes peixe grande.',
  rede_vila: 'Caranguejo e peixe grande, a peixaria do porto paga muito bem, viu?',
  rede_chega: 'Chega de rede por hoje, senão acaba o caranguejo. Amanhã tem mais!',
});

addLines('lourdes', {
  lou_espera:
    'O Tonico disse que você ia me trazer seis ovos e quatro cenouras. Tô esperando, com a panela no fogo!',
  lou_fim:
    'Ai, que coisa boa! Agora sai o melhor bolinho de peixe do porto. Ah, e o Capitão Bento quer falar com você, ali no cais.',
});

addLines('bento', {
  cap_of1: 'Então você é o vizinho do Tonico! O avô dele foi o melhor marinheiro deste mar.',
  cap_of2:
    'O barco dele ainda existe, mas precisa de pregos novos. Me traz cinco ferros e um ouro da mina, que eu forjo pra você.',
  cap_volta: 'E aí, vai me ajudar com os pregos do barco?',
  cap_aceita: 'Combinado! Te espero aqui no cais.',
  cap_recusa: 'Tudo bem. Quando quiser, eu tô aqui no cais.',
  cap_lembra: 'Cinco ferros e um ouro, lá da mina. Sem isso, nada de pregos.',
  cap_fim:
    'Prontinho: pregos de ferro com ponta de ouro, que brilham até na maresia. Leva pro Tonico!',
  cap_ja_tem: 'Opa, você já trouxe o ferro e o ouro? Então deixa comigo!',
});

import { addLines } from '../speech/lines';

// How they speak. Tonico: young, hearty, of the sea, calls everybody "vizinho". Dona Marta: motherly, says "meu bem".
// Seu Zé: slow and dry, a man of the soil, says "uai".

addLines('tonico', {
  chama: 'Ô, vizinho! Chega aqui, vem cá!',
  oi1: 'Opa, vizinho! Bom te ver!',
  oi2: 'E aí, vizinho! Como vai a roça?',
  of1: 'Vizinho, deixa eu te contar um segredo. Meu avô guardou uma coisa importante atrás de uma porta velha, no mato ao norte da sua fazenda.',
  of2: 'Só que a fechadura emperrou faz anos, e a chave ficou com a Dona Marta.',
  oq: 'Ninguém sabe, vizinho! É o segredo do bosque. Por isso eu quero tanto abrir!',
  como: 'Leva cinco cenouras de presente pra Dona Marta e pede a chave pra ela. Ela adora uma cenoura!',
  aceita: 'Valeu, vizinho! A Dona Marta mora no sítio a leste da sua fazenda.',
  recusa: 'Sem pressa, vizinho. A porta não vai sair de lá!',
  volta: 'E então, vizinho? Vai me ajudar com aquela porta velha?',
  s1: 'A Dona Marta mora a leste, vizinho. Não esquece as cinco cenouras!',
  s2: 'A porta velha fica ao norte da sua fazenda. Abre com a chave e vê o que tem lá!',
  s5a: 'Uma carta do meu avô! Deixa eu ler… Ah, vizinho, é a letra dele mesmo.',
  s5b: 'Você me deu um presente e tanto. Toma, isso aqui é seu. Obrigado de coração!',
  fim: 'A porta abriu, depois de tanto tempo! Agora eu posso te levar de barco até o porto, do outro lado do mar.',
  porto:
    'Meu barco fica no píer, na praia atrás de casa. É só tocar nele que a gente vai pro porto. Tem uma vila inteira lá, e as lojas pagam bem!',
  papo1: 'Hoje o mar tá liso que é uma beleza. Dia bom pra pescar!',
  papo2: 'Meu avô dizia: quem escuta o mar nunca fica sozinho.',
  tchau: 'Até mais, vizinho! Bons ventos!',
});

addLines('marta', {
  oi1: 'Oi, meu bem! Que bom que você veio!',
  oi2: 'Olha quem apareceu! Tudo bem, meu bem?',
  g1: 'Entra, meu bem! Acabei de passar um café.',
  g2: 'As galinhas já te conhecem, viu? Fica à vontade!',
  g3: 'Que bom te ver! Trouxe uma coisa gostosa pra mim?',
  vende1: 'Ah, que capricho! Obrigada, meu bem!',
  vende2: 'Isso vai virar coisa boa no meu fogão!',
  compra1: 'Leva com carinho, meu bem!',
  compra2: 'Os seus bichinhos vão adorar!',
  cheia: 'Por hoje chega, meu bem. A despensa não fecha mais! Volta amanhã.',
  chave: 'Cinco cenouras, que lindas! Toma a chave velha, meu bem. Cuida bem dela.',
  sem_cenoura: 'Me traz cinco cenouras, meu bem? Aí a gente conversa sobre a chave.',
  tchau: 'Vai com Deus, meu bem!',
});

addLines('ze', {
  oi1: 'Opa. Bão dia procê.',
  oi2: 'Uai, chegou visita!',
  g1: 'Pode chegar. Aqui tem terra boa e prosa devagar.',
  g2: 'Uai, sô! Veio ver as minhas abóboras?',
  g3: 'Semente boa é meio caminho. O resto é paciência.',
  vende1: 'Eita, coisa bem plantada!',
  vende2: 'Isso sim é colheita. Agradecido.',
  compra1: 'Planta na lua boa, viu?',
  compra2: 'Nem fundo nem raso demais, que ela vem.',
  cheia: 'Uai, hoje não cabe mais nada. Volta amanhã.',
  tchau: 'Até. Vai pela sombra.',
});

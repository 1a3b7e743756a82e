import { addLines } from '../../places/speech/lines';

// Voice lines of the eight people in the port who give orders. `of1` to `of4` ask for the person's four wishes, and
// `fim1` to `fim4` are the thanks, both in the order of PED_DADOS. `rec_of` asks the player to deliver a message, and
// `rec_ok` answers the partner's message.

// Capitão Bento, an old captain: slow, uses few words, always talks about the sea
addLines('pp_bento', {
  of1: 'Ô de terra firme! O convés do meu barco tá pedindo tábua nova. Me arranja umas madeiras?',
  of2: 'O sino do cais rachou no último temporal. Com um pouco de cobre eu fundo outro.',
  of3: 'Minha âncora ficou lá no fundo, abraçada numa pedra. Preciso de ferro pra forjar a próxima.',
  of4: 'A vigia da madrugada é comprida. Só um café coado segura um velho capitão em pé.',
  fim1: 'Madeira seca e sem nó. Com esse convés eu encaro até mar de agosto.',
  fim2: 'Cobre do bom. Quando o sino tocar de manhã, metade do som é sua.',
  fim3: 'Pesa que é uma beleza. Agora o barco só sai do lugar quando eu mandar.',
  fim4: 'Ah, que cheiro… Esta noite quem dorme é o farol, eu não.',
  rec_of:
    'Minhas pernas já não alcançam aquele menino. Avisa o Zeca que a rede se remenda amanhã, antes do sol nascer.',
  rec_ok: 'A tinta azul chegou? Até que enfim esse barco vai combinar com o mar.',
  lembra: 'Sem pressa, mas sem esquecer: ainda conto com aquele favor.',
  aceita: 'Palavra dada no cais vale mais que nó de âncora.',
  recusa: 'Tudo bem. Não se navega contra a vontade do vento.',
  papo1: 'Tá vendo aquela nuvem baixa, lá no fundo? Amanhã o vento vira. Escreve o que eu digo.',
  papo2: 'Já dei três voltas nesse mar. Pôr do sol igual ao deste cais, não achei.',
  amanha: 'Por hoje o porto está bem servido. Volta amanhã, com a maré.',
});

// Nina, the innkeeper: talkative and emotional, her inn is always full
addLines('pp_nina', {
  of1: 'Ai, que bom que você apareceu! A pousada lotou e não tem um ovo pro café da manhã. Me salva?',
  of2: 'Gente do céu, acabou o leite e tem três crianças hospedadas! Você traz um pouco da sua fazenda?',
  of3: 'Tô arrumando as mesas da pousada e falta cor, sabe? Uns girassóis iam alegrar tudo!',
  of4: 'Tem um hóspede que pergunta de queijo da roça todo santo dia. Você faz um, pra ele sossegar?',
  fim1: 'Olha que ovos lindos! Vai ter omelete pra pousada inteira, e a primeira é a sua.',
  fim2: 'Leite fresquinho! As crianças vão dormir que é uma beleza… e eu também, né?',
  fim3: 'Ai, os girassóis! Ponho um em cada mesa, e o maior fica na recepção, pra todo mundo ver.',
  fim4: 'Que queijo mais bonito! Vou cortar fininho, senão o homem come tudo numa sentada.',
  rec_of:
    'Conta uma coisa pra Isa? O quarto da frente vagou, e os músicos da festa podem ficar nele!',
  rec_ok:
    'Meu vestido ficou pronto? Da cor do fim da tarde? Ai, eu vou chorar na frente dos hóspedes!',
  lembra: 'Oi, oi! Não é cobrança não, viu? É que eu ainda tô precisando daquilo que te pedi.',
  aceita: 'Você é um amor! Vou contar pra pousada toda.',
  recusa: 'Imagina, não tem problema nenhum! Eu dou um jeitinho, sempre dou.',
  papo1: 'Ontem um hóspede achou um caranguejo no sapato. Gritou tanto que acordou o porto!',
  papo2: 'Sabe o que eu mais gosto daqui? Cada barco que chega traz uma história nova.',
  amanha:
    'Você já fez a boa ação do dia! Passa aqui amanhã, que numa pousada sempre falta alguma coisa.',
});

// Zeca, the messenger: out of breath, counts everything
addLines('pp_zeca', {
  of1: 'Rapidinho: a mula da carroça empacou na ladeira e só anda com cenoura. Traz umas?',
  of2: 'O vento levou duas caixas minhas. Duas! Preciso de pedra pra segurar as outras nove.',
  of3: 'Psiu! O aniversário da minha mãe tá chegando e eu esqueci do bolo. De novo! Me ajuda?',
  of4: 'São quarenta e duas galinhas esperando o navio, todas com fome. Arruma um milho, vai!',
  fim1: 'Valeu! Olha a orelha da mula: subiu! Segura a cenoura que eu seguro a carroça!',
  fim2: 'Pesada, do jeito que eu queria. Agora nem furacão leva caixa minha!',
  fim3: 'Que bolão! Dá vinte fatias. Dezenove, porque uma é minha.',
  fim4: 'Milho! Ouviu? Quarenta e duas felizes. Não, quarenta e uma, a pintada tá emburrada.',
  rec_of:
    'Vai passar pelo capitão? Fala que a tinta do barco dele chegou, tá no armazém. É a azul! Fui!',
  rec_ok: 'Remendar rede antes do sol nascer? Esse capitão não dorme, não? Tá, tá, eu vou!',
  lembra: 'E aí, deu certo? Ainda não? Beleza, mas o relógio tá correndo, hein!',
  aceita: 'Fechou! Já risquei da lista. Agora só faltam onze coisas.',
  recusa: 'Sem problema! Nem dá tempo de ficar triste.',
  papo1: 'Do cais até a peixaria são trezentos e doze passos. Correndo, duzentos e quatro.',
  papo2: 'Um dia eu vou ter um barco só de entregas. O nome já tá escolhido: Já Volto.',
  amanha: 'Acabaram os pedidos de hoje, acredita? Zero! Amanhã tem mais, certeza.',
});

// Dona Lourdes, like everybody's grandmother: affectionate, always cooking
addLines('pp_lourdes', {
  of1: 'Chega mais, meu anjo. Bolinho de peixe sem peixe, onde já se viu? Me pesca umas tilápias?',
  of2: 'Minhas galinhas fizeram greve, as danadas. Preciso de ovos pro pudim dos netos.',
  of3: 'Me deu uma saudade do escondidinho da mamãe… Traz mandioca pra esta sua velha amiga?',
  of4: 'Noite fresquinha pede doce de abóbora. Se você trouxer da roça, eu já ponho o tacho no fogo.',
  fim1: 'Que tilápia gordinha! Vou fritar agorinha, e você não sai daqui sem provar.',
  fim2: 'Ovinho bonito, Deus abençoe! O pudim vai sair tremendo, do jeito que os netos gostam.',
  fim3: 'Mandioca macia, igualzinha à do quintal da mamãe. Hoje a casa vai cheirar a infância.',
  fim4: 'Olha a cor dessa abóbora! Guardo um potinho pra você, com bastante cravo.',
  rec_of: 'Meu anjo, diz pro Beto que ele esqueceu a marmita no meu portão? E que hoje tem farofa.',
  rec_ok:
    'O maior peixe do dia, separado só pra mim? Esse menino grita, mas tem coração de manteiga.',
  lembra:
    'Não esqueceu do pedido da velhinha, esqueceu? Eu espero sentada, que as costas agradecem.',
  aceita: 'Deus lhe pague, meu anjo! E leva um casaquinho, que no mar venta.',
  recusa: 'Deixa estar, meu bem. Panela que espera pega mais gosto.',
  papo1: 'Cinquenta anos de porto e eu ainda aceno pra todo barco. Vai que um acena de volta?',
  papo2: 'Você tá comendo direitinho? Tá com carinha de quem só belisca.',
  amanha:
    'Chega de correria, meu anjo. Vai descansar, que amanhã o porto precisa de você outra vez.',
});

// Beto, the fishmonger: loud, exaggerates everything
addLines('pp_beto', {
  of1: 'Ô chefia! Peixe grande só morde isca de respeito. Me traz uns lambaris, que eu pego o Bigodudo!',
  of2: 'Meu barco bateu numa pedra do tamanho de uma igreja! Traz madeira pra eu tapar o rombo?',
  of3: 'Peixe meu viaja deitado em palha, feito rei! Só que acabou a palha, chefia. Traz pra mim?',
  of4: 'Vou fazer a maior moqueca que este mar já viu! Tenho tudo, chefia. Só falta o tomate!',
  fim1: 'Isso é que é lambari! Se eu não pegar o Bigodudo com essa isca, raspo o meu bigode!',
  fim2: 'Madeira de primeira! Tapo o rombo, faço um remo e ainda sobra pra um segundo barco!',
  fim3: 'Eita, palha macia! Se eu deitar nessa caixa, quem vai pra feira sou eu!',
  fim4: 'Que tomate vermelhão! Vai ter moqueca pro porto inteiro e pra metade das gaivotas!',
  rec_of:
    'Chefia, grita pra Dona Lourdes que eu separei pra ela o maior peixe do dia! Eu ia, mas quem vigia a banca?',
  rec_ok: 'Minha marmita! Ficou no portão? E com farofa? Dona Lourdes salvou o meu dia, chefia!',
  lembra: 'Cadê, chefia, cadê? Tô aqui berrando o dia todo e só falta você!',
  aceita: 'É isso aí! Aperta aqui! Minha mão só cheira um pouquinho a sardinha!',
  recusa: 'Não deu, não deu! Tem dia que o anzol volta vazio, e a gente ri assim mesmo!',
  papo1: 'Ontem quase peguei um peixe deste tamanho! Tá bom, deste. Mas era bravo que só!',
  papo2: 'Sabe por que eu grito tanto, chefia? Porque as ondas são surdas!',
  amanha: 'Por hoje a banca de pedidos fechou, chefia! Amanhã abre com pedido fresquinho!',
});

// Isa, a seamstress and singer: dreamy, notices colours
addLines('pp_isa', {
  of1: 'Vou cantar na festa do mar, e a minha voz anda escondida. Um pouco de mel chama ela de volta.',
  of2: 'O vento me contou na janela que vem noite fria. Você me traz lã pra tecer um xale?',
  of3: 'Procuro um vermelho que tinta nenhuma tem. Acho que ele mora nos seus morangos.',
  of4: 'Sonhei com geleia no pão e chuva no telhado. A chuva eu espero… e a geleia, você traz?',
  fim1: 'Que mel mais dourado. Escuta: lá, lá, lá… Viu? Ela voltou.',
  fim2: 'Macia feito nuvem de manhã. Vou tecer devagar, pra caber o mar inteiro no xale.',
  fim3: 'É esse o vermelho! Vou tingir as fitas da festa. E comer um, só um.',
  fim4: 'Olha a geleia contra a luz: parece um vitral. Dá até pena de comer. Quase.',
  rec_of: 'Leva uma notícia bonita pra Nina? O vestido dela ficou pronto, da cor do fim da tarde.',
  rec_ok:
    'Os músicos vão dormir na pousada, de frente pro mar? Então a festa já começou, baixinho.',
  lembra: 'Ainda guardo um lugarzinho vazio pro que te pedi. Ele espera sem fazer barulho.',
  aceita: 'Que bom. Vou deixar a janela aberta, pra te ver voltando.',
  recusa: 'Tudo tem sua hora. Nem toda concha guarda pérola.',
  papo1: 'Repara no azul da minha casa: de manhã ele é céu, de tarde ele é mar.',
  papo2: 'Quando a maré baixa, a areia fica toda escrita. Ainda tô aprendendo a ler.',
  amanha: 'O dia já ganhou o presente dele. Amanhã o mar inventa outro pedido.',
});

// Tião, a smith from the hills: speaks a rural dialect
addLines('pp_tiao', {
  of1: 'Uai, chegou em boa hora, sô! A forja tá acesa, e cadê ferro? Arruma um tantinho pra mim?',
  of2: 'A boca da forja desabou, ocê acredita? Careço de pedra pra levantar ela de novo.',
  of3: 'Meu fole tá chiando que nem véio na subida. Traz um courinho pra eu remendar esse trem?',
  of4: 'Me encomendaram um tacho, sô, e tacho que presta é de cobre. Ocê me arranja?',
  fim1: 'Trem bão, esse ferro! Dá dobradiça que não range nem em casa assombrada.',
  fim2: 'Pedra boa, sô! Essa forja agora vai durar mais do que eu.',
  fim3: 'Eita, courinho macio! Escuta só o fole: tá soprando que nem vento de serra.',
  fim4: 'Ó o brilho desse cobre! O doce vai sair do tacho se achando, ocê vai ver.',
  rec_of: 'Se ocê topar com a Lia, fala que a lanterninha de lata dela já tá pronta, uai.',
  rec_ok:
    'Minha ferradura da sorte, com siri dentro e tudo? Essa menina acha até agulha no mar, sô!',
  lembra: 'Tem pressa não, uai. Só não esquece deste véio, que o trato tá de pé.',
  aceita: 'Então tá combinado, sô! Vai na fé, que eu fico aqui batendo martelo.',
  recusa: 'Esquenta não, uai. Ferro frio também tem serventia.',
  papo1: 'Desci a serra pra vender um prego só, sô. Faz trinta ano, e ainda não vendi.',
  papo2: 'Martelo é que nem conversa: batendo na hora certa, ocê entorta qualquer trem.',
  amanha: 'Por hoje já deu, sô. Amanhã ocê volta, que sempre aparece um trem pra resolver.',
});

// Lia, a girl: everything is an adventure or a secret
addLines('pp_lia', {
  of1: 'Ei, ei! Sabia que sereia adora sopa de cogumelo? Traz uns pra eu deixar lá na pedra!',
  of2: 'Tem um pelicano que só come da minha mão. Ele chama Doutor! Traz lambari pra ele?',
  of3: 'Quero fazer uma abóbora com cara de monstro e botar no farol! Só que eu não tenho a abóbora…',
  of4: 'Shhh! Achei uns gatinhos atrás do armazém. Eles querem leite, mas é segredo, tá?',
  fim1: 'Uau, cogumelo de chapéu! A sereia vai repetir três vezes, juro juradinho!',
  fim2: 'Doutor, olha, lambari! Viu? Ele bateu a asa! Isso é obrigado em pelicanês!',
  fim3: 'Que abóbora grandona! Vou fazer três dentes nela. Não, quatro! E um chapéu!',
  fim4: 'Leitinho! Escuta o ronrom deles… O mais bagunceiro vai ter o seu nome!',
  rec_of: 'Fala pro Tião que eu achei a ferradura dele na praia? Tem um siri morando dentro!',
  rec_ok: 'A minha lanterna ficou pronta? Oba! Agora quem pisca pro farol sou eu!',
  lembra: 'E agora, já foi? Já? E agora? Tá, eu conto até mil. Um, dois…',
  aceita: 'Oba! Promessa de dedinho! Não vale soltar!',
  recusa: 'Ahhh… Tá bom. Então eu vou brincar de esperar.',
  papo1: 'Se a gente cava bem fundo na areia, aparece o mar! Já fiz onze buracos pra conferir.',
  papo2: 'Quando eu crescer, vou ser capitã, faroleira e dona de sorveteria. No mesmo dia!',
  amanha: 'A aventura de hoje já acabou! Mas amanhã tem outra, eu ouvi os grandes falando!',
});

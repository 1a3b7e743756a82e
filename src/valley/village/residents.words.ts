import { addLines } from '../../places/speech/lines';

// Voice lines of the village's five residents. With `m1` to `m8` they give the valley's missions, and with `m1_fim` to
// `m8_fim` they thank the player.

/** Lines about an order on the board. `thanks` is the word that fits the speaker's gender. */
const order = (thanks: 'obrigado' | 'obrigada') => ({
  ped: 'Viu meu pedido no quadro? Estou precisando muito!',
  ped_ok: `Muito ${thanks}! Volte amanhã que tem mais.`,
});

// Seu Juca, the fisherman: calm and experienced
addLines('vale_juca', {
  oi1: 'Tá vendo a truta pulando no riacho? Hoje ela morde, pode apostar.',
  oi2: 'De noite aparece uma carpa-dourada por aqui. Eu vi! Duas vezes, e nem tinha tomado café.',
  oi3: 'Peixe aqui do vale eu compro tudinho, e pago bem. Pode trazer.',
  m2: 'Olha que azar: minha vara quebrou logo em dia de truta! Você pesca umas três pra mim?',
  m2_fim: 'Que trutas mais bonitas! Hoje a janta lá em casa é de gente importante. Obrigado!',
  m6: 'Tem um pintado esperto que morde no riacho e na lagoa, e ninguém tira ele da água. Me traz dois?',
  m6_fim: 'Dois pintados! Agora não tem conversa: você é pescador do vale.',
  ...order('obrigado'),
});

// Dona Cida, the greengrocer: busy and friendly
addLines('vale_cida', {
  oi1: 'Tem fruta, verdura, ovo, leite? Eu compro de tudo, meu bem!',
  oi2: 'Aqui no vale pouca gente planta. Da sua fazenda eu aceito tudo que vier.',
  oi3: 'Ai, que alegria ver uma cara nova na vila!',
  m4: 'A feira é amanhã e a minha banca tá vazia! Me arranja umas cenouras e uns ovos, pelo amor de Deus?',
  m4_fim: 'Olha essa banca cheia! Você salvou a minha feira, sabia?',
  ...order('obrigada'),
});

// Tia Rosa, the cook: patient and warm
addLines('vale_rosa', {
  oi1: 'Comida boa se faz com calma, minha gente. Fogo baixo e coração quente.',
  oi2: 'Se você fizer um prato caprichado, traga pra mim. Eu pago o que ele vale.',
  oi3: 'Sentiu esse cheirinho? É o meu fogão dando boa-tarde.',
  m5: 'Vai ter festa na vila, e eu sonho em provar moqueca feita lá fora. Você traz duas pra mim?',
  m5_fim: 'Hum! Que tempero é esse? Me conta o segredo… não, não conta: faz outra!',
  ...order('obrigada'),
});

// Mestre Otávio, the jeweller: formal and polite
addLines('vale_otavio', {
  oi1: 'As pedras da serra brilham à noite. Já reparou?',
  oi2: 'Uma safira bem lapidada vale uma fortuna, meu caro.',
  oi3: 'Ametista, esmeralda, ouro: eu compro tudo, e pago com gosto.',
  m3: 'Dizem que há ametista ao pé da serra. Leve a picareta e traga duas para eu examinar, sim?',
  m3_fim: 'Roxa, limpa, cheia de luz… Uma beleza! Há anos eu não via uma assim.',
  m7: 'Vou fazer a coroa da festa da vila. Preciso de uma esmeralda e de duas pepitas de ouro.',
  m7_fim: 'Veja como ficou! É a coroa mais bonita que já saiu destas mãos.',
  ...order('obrigado'),
});

// Lino, a boy: curious and excited
addLines('vale_lino', {
  chama: 'Ei! Vem cá!',
  oi1: 'Você passou pelo túnel mesmo? De verdade? Que demais!',
  oi2: 'Eu conheço cada cantinho deste vale. Pode perguntar!',
  oi3: 'Já viu a cachoeira de perto? Molha até o boné!',
  m1: 'Oi! Eu sou o Lino! Faz anos que ninguém passa por aquele túnel. Vai lá conhecer todo mundo da vila!',
  m1_ok: 'Já conheceu todo mundo? Que rápido!',
  m1_fim: 'Todo mundo gostou de você! Eu sabia, eu sabia!',
  m8: 'Tem uma lenda: quem traz um pirarucu da lagoa e uma safira da serra vira herói do vale. Será que é você?',
  m8_fim: 'O pirarucu! E a safira! Você é o Herói do Vale! Vou contar pra todo mundo!',
});

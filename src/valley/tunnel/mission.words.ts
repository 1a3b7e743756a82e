import { addLines } from '../../places/speech/lines';

addLines('tonico', {
  tun_ton1:
    'Vizinho, olha só como a ilha do vovô ficou bonita! Deu trabalho, mas valeu cada martelada.',
  tun_ton2:
    'Sabe quem conhece história antiga daqui? O Seu Zé, do sítio a oeste. Passa lá, ele quer te contar uma coisa.',
  tun_ton_lembra: 'Já foi falar com o Seu Zé? O sítio dele fica a oeste da sua fazenda.',
});

addLines('ze', {
  tun_of1: 'O Tonico falou que ocê vinha. Senta aí, que lá vem história.',
  tun_of2:
    'Depois da mina, no fim do mapa, tem uma pedra enorme. Meu pai dizia que dentro dela tem um túnel, fechado de pedra.',
  tun_of3:
    'E do outro lado, uai, um vale lindo: cachoeira, riacho e uma vila inteirinha. Ocê vai lá ver?',
  tun_aceita: 'Leva madeira, pedra, ferro e umas moedas. Os construtores abrem o caminho procê.',
  tun_lembra: 'A pedra fica depois da mina, no fim do mapa. É só tocar nela que a obra começa.',
  tun_volta: 'E aí, vizinho, pensou no túnel? A pedra tá lá, depois da mina, no fim do mapa.',
});

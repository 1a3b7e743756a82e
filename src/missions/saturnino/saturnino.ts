/*
 * Registers Saturnino while the module loads, by adding his definition to the shared list of
 * neighbours and a finder to the table for marked people.
 */
import { type NeighbourDef, VIZ } from '../../places/neighbours/neighbours';
import { pondFishKeys } from '../../production/fishing/fish';
import { findMarkedNeighbour, MARKED_PERSON_FINDERS } from '../marks/heads';
import { satBanca } from './stall';

// Saturnino, a neighbour who sells roast fish to the miners and buys fish from the player.

const SAT: NeighbourDef = {
  id: 'saturnino',
  name: 'Saturnino',
  place: 'Banca de peixe',
  icon: 'tilapia',
  x: 54,
  z: -23,
  yaw: -0.4,
  build: satBanca,
  look: {
    hat: 'bonetras',
    hatC: 0x2f8fb8,
    shirt: 0x35a59a,
    pants: 0x3a4a63,
    boots: 0x3a3028,
    skin: 0xd9a06b,
    hair: 0x2a1c12,
    hairS: 'espetado',
    beard: 'nada',
    bottom: 'calca',
  },
  hasConversations: true,
  alsoTrades: true,
  priceFactor: 1.2,
  showsMissingItems: true,
  // As a getter, this asks for the pond's fish whenever it is read, not while the module loads.
  get wantedItems() {
    return pondFishKeys();
  },
  prompt: 'Conversar: ele compra o seu peixe e paga mais que o mercado',
};
VIZ.push(SAT);

// Wrapped in a function, so the search runs only when the finder is called.
MARKED_PERSON_FINDERS.saturnino = () => findMarkedNeighbour('saturnino');

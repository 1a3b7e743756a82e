import type { Look } from '../../engine/models/look';
import type { WaitingCharacter } from '../../places/scenery/tonico';
import type { ConversationPartner } from '../../places/speech/talking';

/** A person who lives in the valley's village. */
interface ValleyResidentDef {
  name: string;
  occupation: string;
  /** Key of the voice that speaks their lines. */
  voice: string;
  /** Index of their house in VALE_CASAS. */
  houseIndex: number;
  /** Shop: a key of VALE_LOJAS. */
  shopKey?: string;
  look: Partial<Look>;
}

/** The residents. Missions, orders and saved games identify them by index, so add new ones only at the end. */
export const VALE_MORADORES: readonly ValleyResidentDef[] = [
  {
    name: 'Seu Juca',
    occupation: 'Pescador',
    voice: 'vale_juca',
    houseIndex: 1,
    shopKey: 'peixe',
    look: {
      hat: 'pescador',
      hatC: 0x3a6a8a,
      shirt: 0x4a7aa8,
      pants: 0x3a3a4a,
      skin: 0xc98a5a,
      hairS: 'curto',
      hair: 0x888888,
      beard: 'cheia',
      bottom: 'calca',
    },
  },
  {
    name: 'Dona Cida',
    occupation: 'Quitandeira',
    voice: 'vale_cida',
    houseIndex: 3,
    shopKey: 'quitanda',
    look: {
      body: 'f',
      hat: 'palha',
      hatC: 0xe6c776,
      shirt: 0xe08a2e,
      pants: 0x6b4a2e,
      skin: 0xe0ae7c,
      hairS: 'coque',
      hair: 0x5a3a1d,
      bottom: 'saia',
    },
  },
  {
    name: 'Tia Rosa',
    occupation: 'Cozinheira',
    voice: 'vale_rosa',
    houseIndex: 0,
    shopKey: 'pratos',
    look: {
      body: 'f',
      hat: 'nada',
      shirt: 0xd9503f,
      pants: 0xf2efe6,
      skin: 0xb07a4a,
      hairS: 'cacheado',
      hair: 0x2a1a10,
      bottom: 'saia',
    },
  },
  {
    name: 'Mestre Otávio',
    occupation: 'Joalheiro',
    voice: 'vale_otavio',
    houseIndex: 4,
    shopKey: 'joias',
    look: {
      hat: 'cowboy',
      hatC: 0x5a3a8a,
      shirt: 0xf2efe6,
      pants: 0x3a2a4a,
      skin: 0xf0c08c,
      hairS: 'curto',
      hair: 0xcfcfcf,
      beard: 'bigode',
      bottom: 'calca',
    },
  },
  {
    name: 'Lino',
    occupation: 'O menino da vila',
    voice: 'vale_lino',
    houseIndex: 2,
    look: {
      hat: 'bone',
      hatC: 0x3fa65a,
      shirt: 0xf2d04a,
      pants: 0x3f6fa8,
      skin: 0xc98a5a,
      hairS: 'curto',
      hair: 0x1a1410,
      beard: 'nada',
      bottom: 'short',
    },
  },
];
/** Lino's index in VALE_MORADORES. */
export const LINO_INDEX = 4;

/** A resident's figure in front of their house. */
export interface ValleyResident extends WaitingCharacter {
  speaker: ConversationPartner;
  /** How much the working pose shows, 0 to 1; it fades out when the resident turns to the player. */
  workPoseWeight: number;
}

/** State of the village ("vv" is the "vila do vale"). */
export const VV = {
  /** The residents' figures, in the order of VALE_MORADORES. Empty until the valley is built. */
  residents: [] as ValleyResident[],
};

import '../engine/page/fonts';
import '../engine/page/tokens.css';
import '../engine/page/base.css';
import '../shell/home/home.css';
import { showError } from '../engine/core/page';

import('./boot')
  .then(({ boot }) => boot())
  .catch((error) => {
    console.error(error);
    showError('O motor 3D não carregou. Verifique a conexão com a internet e recarregue a página.');
  });

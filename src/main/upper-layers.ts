// Imports all layers, the lowest first. Each layer wraps the hooks of those before it, so their order matters. The
// formatter keeps this order, because it doesn't sort imports without names.
import './lower-layers';
import '../defence';
import '../breeding';
import '../places';
import '../missions';
import '../valley';
import '../social';
import '../hud';
import '../render';
import '../live';

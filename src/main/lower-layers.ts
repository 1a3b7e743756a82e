// Imports the layers that the farm's first frame needs. Each layer wraps the hooks of those before it, so their order
// matters. The formatter doesn't change it, because these imports have no names.
import '../engine';
import '../farm';
import '../shell';
import '../production';
import '../online';

// Imports the layers that the farm's first frame needs. Each layer wraps the hooks of those before it, so their order
// matters. The formatter keeps this order, because it doesn't sort imports without names.
import '../engine';
import '../farm';
import '../shell';
import '../production';
import '../online';

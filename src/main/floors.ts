// The floors from the ground up. Whoever loads later lies outside, so this order holds for all
// hooks; bare imports keep it.
import './ground';
import '../defence';
import '../breeding';
import '../places';
import '../missions';
import '../valley';
import '../social';
import '../hud';
import '../render';
import '../live';

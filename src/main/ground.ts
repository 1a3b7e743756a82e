// The floors that the first picture of the farm needs. Whoever loads later lies outside, so this order
// holds for all hooks; bare imports keep it.
import '../engine';
import '../farm';
import '../shell';
import '../production';
import '../online';

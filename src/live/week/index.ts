// The themes of the weekly event, in the order of their weeks.
import './harvest';
import './animals';
import './fishing';
import './mine';
import './city';

import './week';

// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './windows';
import './ads/dog';
import './ads/frame';
import './ads/test-screen';
import './ads/watch';
import './works/pill';
import './works/start-card';
import './works/times';

// The door of this floor: rooms that no other names, and those that must be heard before upper floors.
import './building/works';
import './building/upgrades';
import './building/fixtures';
import './field-work';
import './animals/walking';
import './haunts/queen';
import './haunts/icons';
import './interior/renovation';
import './interior/room';
import './interior/doorway';
import './icons';

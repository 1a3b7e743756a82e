// The rules of the farm: time, beds, the farmer, buildings, animals, haunts, helpers. No panels.
//
// This door names the rooms that no other names, and those that upper floors must find here.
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

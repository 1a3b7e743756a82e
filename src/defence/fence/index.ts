// Imports the modules of this folder that no other module imports.
import './aim';
import './frame';
import './haunts';
import './icons';
import './move-to-new-land';
import './tasks';

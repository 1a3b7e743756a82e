import { ColorManagement } from 'three';

// Colours of this game are display values and are mixed as they stand.
// Loaded before anything makes a colour.
ColorManagement.enabled = false;

/** The 3D library divides light by π; this gives a strength its meaning back. */
export const lit = (strength: number) => strength * Math.PI;

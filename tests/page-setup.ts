// Runs before each test file of `src`: creates the game's page, without starting the game.
import '../src/engine/core/colours';
import '../src/engine/page/tokens.css';
import '../src/engine/page/base.css';
import { vi } from 'vitest';
import page from '../index.html?raw';

// test files share a browser: removes the account and farm that the previous test file has left
localStorage.clear();
sessionStorage.clear();

const { body } = new DOMParser().parseFromString(page, 'text/html');
for (const script of body.querySelectorAll('script')) script.remove();
document.body.append(...body.children);

// keeps the template library (lit) from warning about its development mode
Object.assign(globalThis, { litIssuedWarnings: new Set(['dev-mode']) });

// vitest's default of one second is too short on a busy machine
const { waitFor, waitUntil } = vi;
/** Maximum time in ms that tests wait for a condition. */
const WAIT_TIMEOUT = 100_000;
vi.waitFor = (check, options = WAIT_TIMEOUT) => waitFor(check, options);
vi.waitUntil = (check, options = WAIT_TIMEOUT) => waitUntil(check, options);

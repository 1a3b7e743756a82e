// Every test starts on the game's own page, without its start-up.
import '../src/engine/core/colours';
import '../src/engine/page/tokens.css';
import '../src/engine/page/base.css';
import { vi } from 'vitest';
import page from '../index.html?raw';

// Files follow each other in one browser: the account or farm that one leaves isn't the next one's.
localStorage.clear();
sessionStorage.clear();

const { body } = new DOMParser().parseFromString(page, 'text/html');
for (const script of body.querySelectorAll('script')) script.remove();
document.body.append(...body.children);

// The template library reminds everybody that this isn't the finished page.
Object.assign(globalThis, { litIssuedWarnings: new Set(['dev-mode']) });

// What a test waits for comes on a busy machine, too, but not within a second.
const { waitFor, waitUntil } = vi;
const PATIENCE = 100_000;
vi.waitFor = (look, options = PATIENCE) => waitFor(look, options);
vi.waitUntil = (look, options = PATIENCE) => waitUntil(look, options);

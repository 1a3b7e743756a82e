// Runs the tests of `src` in several browsers at once.
import { PlaywrightBrowserProvider, playwright } from '@vitest/browser-playwright';

class ParallelBrowsers extends PlaywrightBrowserProvider {
  openBrowsers = [];

  async openBrowser() {
    const { chromium } = await import('playwright-core'); // imported here, because building the game doesn't need it
    const browser = await chromium.launch(this.options.launchOptions);
    this.openBrowsers.push(browser);
    return browser;
  }

  async close() {
    await super.close();
    await Promise.all(this.openBrowsers.map((browser) => browser.close()));
  }
}

/**
 * Returns vitest's browser provider, but opens a browser for each page. A single browser would draw its pages in turn,
 * which takes longer.
 */
export const parallelBrowsers = (launchOptions) => ({
  ...playwright({ launchOptions }),
  providerFactory: (project) => new ParallelBrowsers(project, { launchOptions }),
});

// Runs the tests of `src` in several browsers at once.
import { PlaywrightBrowserProvider, playwright } from '@vitest/browser-playwright';

class Browsers extends PlaywrightBrowserProvider {
  opened = [];

  async openBrowser() {
    const { chromium } = await import('playwright-core'); // imported here, because building the game doesn't need it
    const browser = await chromium.launch(this.options.launchOptions);
    this.opened.push(browser);
    return browser;
  }

  async close() {
    await super.close();
    await Promise.all(this.opened.map((browser) => browser.close()));
  }
}

/** Opens a browser for each page with tests: a single one would draw all its pages one after the other. */
export const browsers = (launchOptions) => ({
  ...playwright({ launchOptions }),
  providerFactory: (project) => new Browsers(project, { launchOptions }),
});

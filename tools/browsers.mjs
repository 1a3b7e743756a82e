// The rooms are tested in several browsers at once.
import { PlaywrightBrowserProvider, playwright } from '@vitest/browser-playwright';

class Browsers extends PlaywrightBrowserProvider {
  opened = [];

  async openBrowser() {
    const { chromium } = await import('playwright-core'); // who only builds the game needs none
    const browser = await chromium.launch(this.options.launchOptions);
    this.opened.push(browser);
    return browser;
  }

  async close() {
    await super.close();
    await Promise.all(this.opened.map((browser) => browser.close()));
  }
}

/** A browser for each page with tests: one alone draws the pictures of all its pages one after the other. */
export const browsers = (launchOptions) => ({
  ...playwright({ launchOptions }),
  providerFactory: (project) => new Browsers(project, { launchOptions }),
});

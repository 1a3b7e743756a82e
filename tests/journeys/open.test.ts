import { chromium } from 'playwright-core';
import { preview } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { browserArgs } from '../../tools/ready.mjs';

let server: Awaited<ReturnType<typeof preview>>;
let browser: Awaited<ReturnType<typeof chromium.launch>>;

beforeAll(async () => {
  server = await preview({ logLevel: 'error', preview: { host: '127.0.0.1', port: 0 } });
  browser = await chromium.launch({ executablePath: process.env.BROWSER_PATH, args: browserArgs });
});

afterAll(async () => {
  await browser?.close();
  await server?.close();
});

test('the built page opens without an error', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 720 } });
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error)));
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  await page.getByText('Minha Fazenda').waitFor();
  await page.waitForTimeout(500);
  expect(errors).toEqual([]);
});

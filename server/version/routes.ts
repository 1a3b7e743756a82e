import { Hono } from 'hono';
import { settings } from '../core/settings';

/** Which version of the game is the newest. */
export const versionRoutes = new Hono().get('/versao', (c) => {
  const { build, apk } = settings;
  return c.json({ build, ...(apk && { apk }) });
});

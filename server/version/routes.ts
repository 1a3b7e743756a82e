import { Hono } from 'hono';
import { settings } from '../core/settings';

/** Returns the newest version of the game. */
export const versionRoutes = new Hono().get('/versao', (c) => {
  const { build, apk } = settings;
  return c.json({ build, ...(apk && { apk }) });
});

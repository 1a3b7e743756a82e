import { Hono } from 'hono';
import { settings } from '../core/settings';

/** Returns the newest version of the game. */
export const versionRoutes = new Hono().get('/versao', (context) => {
  const { newestBuild, apkUrl } = settings;
  return context.json({ build: newestBuild, ...(apkUrl && { apk: apkUrl }) });
});

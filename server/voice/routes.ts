import { createHmac } from 'node:crypto';
import { Hono } from 'hono';
import { signedIn } from '../account/signed-in';
import { settings } from '../core/settings';

/** Seconds that a player may use the voice server with one answer. */
const VALID = 12 * 3600;

/** Lets voices find their way from one network to another, by a server that knows the same secret. */
export const voiceRoutes = new Hono().get('/turn', signedIn, (c) => {
  const { turn, turnSecret } = settings;
  if (!turn.length || !turnSecret) return c.json({}); // the page knows another way
  const username = `${Math.floor(Date.now() / 1000) + VALID}:${c.var.account.id}`;
  const credential = createHmac('sha1', turnSecret).update(username).digest('base64');
  return c.json({ iceServers: [{ urls: turn, username, credential }] });
});

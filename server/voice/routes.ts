import { createHmac } from 'node:crypto';
import { Hono } from 'hono';
import { requireAccount } from '../account/signed-in';
import { settings } from '../core/settings';

/** Seconds for which a player can use the TURN server before he needs new credentials. */
const CREDENTIAL_SECONDS = 12 * 3600;

/** Returns credentials for the TURN server, which connects voice chats between networks. It knows the same secret. */
export const voiceRoutes = new Hono().get('/turn', requireAccount, (c) => {
  const { turn, turnSecret } = settings;
  if (!turn.length || !turnSecret) return c.json({}); // the page then uses STUN alone
  const username = `${Math.floor(Date.now() / 1000) + CREDENTIAL_SECONDS}:${c.var.account.id}`;
  const credential = createHmac('sha1', turnSecret).update(username).digest('base64');
  return c.json({ iceServers: [{ urls: turn, username, credential }] });
});

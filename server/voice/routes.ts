import { createHmac } from 'node:crypto';
import { Hono } from 'hono';
import { requireAccount } from '../account/account-middleware';
import { settings } from '../core/settings';

/** Seconds for which a player's credentials for the TURN server are valid. */
const CREDENTIAL_SECONDS = 12 * 3600;

/** Returns credentials for the TURN server, which relays voice chats between networks and has the same `turnSecret`. */
export const voiceRoutes = new Hono().get('/turn', requireAccount, (context) => {
  const { turnServers, turnSecret } = settings;
  if (!turnServers.length || !turnSecret) return context.json({}); // the page then uses STUN alone
  const username = `${Math.floor(Date.now() / 1000) + CREDENTIAL_SECONDS}:${context.var.account.id}`;
  const credential = createHmac('sha1', turnSecret).update(username).digest('base64');
  return context.json({ iceServers: [{ urls: turnServers, username, credential }] });
});

import { Hono } from 'hono';
import * as v from 'valibot';
import { findAccount } from '../account/accounts';
import { requireAccount } from '../account/signed-in';
import { jsonBody, refuse } from '../core/http';
import { rateLimit } from '../core/limits';
import { players, sendFrame } from '../core/players';
import { hasBlockBetween } from '../people/people';
import { currentRoomOf } from '../rooms/open';
import { declineInvitation, invitationsFor, invite } from './invitations';

const invitationLimit = rateLimit(30, 600);

const NOT_IN_ROOM_TEXT = 'Entre num servidor para convidar.';

export const invitationRoutes = new Hono()
  .get('/code', requireAccount, (c) => {
    const room = currentRoomOf(c.var.account.id);
    if (!room) refuse(404, NOT_IN_ROOM_TEXT);
    return c.json({ code: room.code });
  })
  .post(
    '/invite',
    requireAccount,
    jsonBody(v.object({ nick: v.pipe(v.string(), v.normalize('NFC'), v.trim()) })),
    (c) => {
      const { id } = c.var.account;
      const room = currentRoomOf(id);
      if (!room) refuse(409, NOT_IN_ROOM_TEXT);
      if (!invitationLimit.take(id)) refuse(429, 'Muitos convites. Espere alguns minutos.');
      const friend = findAccount(c.req.valid('json').nick);
      if (!friend || hasBlockBetween(id, friend.id))
        refuse(404, 'Não achei ninguém com esse apelido.');
      if (friend.id === id) refuse(409, 'Esse é o seu apelido.');
      if (currentRoomOf(friend.id)?.id === room.id) refuse(409, `${friend.nick} já está aqui.`);
      invite(room.id, id, friend.id);
      sendFrame(players.get(friend.id), { t: 'invited' });
      return c.json({ nick: friend.nick });
    },
  )
  .get('/invites', requireAccount, (c) => c.json({ invites: invitationsFor(c.var.account.id) }))
  .delete('/invites/:id{[0-9]+}', requireAccount, (c) => {
    declineInvitation(Number(c.req.param('id')), c.var.account.id);
    return c.body(null, 204);
  });

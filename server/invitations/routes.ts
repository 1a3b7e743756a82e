import { Hono } from 'hono';
import * as v from 'valibot';
import { findAccount } from '../account/accounts';
import { signedIn } from '../account/signed-in';
import { body, refuse } from '../core/http';
import { limit } from '../core/limits';
import { players, tell } from '../core/players';
import { atOdds } from '../people/people';
import { roomWhere } from '../rooms/open';
import { decline, invitationsFor, invite } from './invitations';

const sendings = limit(30, 600);

const OUTSIDE = 'Entre num servidor para convidar.';

export const invitationRoutes = new Hono()
  .get('/code', signedIn, (c) => {
    const room = roomWhere(c.var.account.id);
    if (!room) refuse(404, OUTSIDE);
    return c.json({ code: room.code });
  })
  .post(
    '/invite',
    signedIn,
    body(v.object({ nick: v.pipe(v.string(), v.normalize('NFC'), v.trim()) })),
    (c) => {
      const { id } = c.var.account;
      const room = roomWhere(id);
      if (!room) refuse(409, OUTSIDE);
      if (!sendings.take(id)) refuse(429, 'Muitos convites. Espere alguns minutos.');
      const friend = findAccount(c.req.valid('json').nick);
      if (!friend || atOdds(id, friend.id)) refuse(404, 'Não achei ninguém com esse apelido.');
      if (friend.id === id) refuse(409, 'Esse é o seu apelido.');
      if (roomWhere(friend.id)?.id === room.id) refuse(409, `${friend.nick} já está aqui.`);
      invite(room.id, id, friend.id);
      tell(players.get(friend.id), { t: 'invited' });
      return c.json({ nick: friend.nick });
    },
  )
  .get('/invites', signedIn, (c) => c.json({ invites: invitationsFor(c.var.account.id) }))
  .delete('/invites/:id{[0-9]+}', signedIn, (c) => {
    decline(Number(c.req.param('id')), c.var.account.id);
    return c.body(null, 204);
  });

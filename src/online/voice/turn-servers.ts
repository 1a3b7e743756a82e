import * as v from 'valibot';
import { text } from '../../engine/core/schemas';
import { api, readReply } from '../account/api';
import { requestIceServers } from './links';

const urls = v.union([text(300), v.array(text(300))]);
const iceServer = v.object({
  urls,
  username: v.optional(text(300)),
  credential: v.optional(text(300)),
});

requestIceServers.answer(async () => {
  const reply = readReply(await api('GET', '/turn'), v.object({ iceServers: v.array(iceServer) }));
  return (reply?.iceServers as RTCIceServer[] | undefined) ?? null;
});

import { expect, test, vi } from 'vitest';
import { setFields } from '../../engine/core/set';
import { housePlace } from '../../farm/interior/room';
import { toast } from '../../farm/page';
import { inside, player } from '../../farm/player';
import { handleRelayedMessage, net, netSend } from '../net';
import { netAvatar, netDropPeer, netPeer } from '../room/peers';
import { reconnectVoice, requestIceServers, type VoiceLink, voiceIce, voiceLinks } from './links';
import { voice, voiceDeaf, voiceMic, volumeByDistance } from './voice';

test('a voice gets quieter with distance, and can’t be heard through walls', () => {
  player.pos.set(0, 0, 0);
  const peer = netPeer(2, 'Beto');
  const volumeAt = (x: number) => volumeByDistance(setFields(peer, { x, z: 0 }));
  expect([volumeAt(3), volumeAt(6), volumeAt(14), volumeAt(22), volumeAt(80)]).toEqual([
    1, 1, 0.5, 0, 0,
  ]);
  inside.place = housePlace;
  expect(volumeAt(3)).toBe(0);
  peer.isInside = true;
  expect(volumeAt(80)).toBe(1);
  inside.place = null;
  expect(volumeAt(3)).toBe(0);
  netDropPeer(2);
});

test('clicking on a player’s name mutes them, and clicking again unmutes them', () => {
  const shownTexts: string[] = [];
  const restore = toast.replace((text) => void shownTexts.push(text));
  const peer = netPeer(2, 'Beto');
  netAvatar(peer);
  const link = { id: 2, talk: false, connection: { close() {} } } as VoiceLink;
  voiceLinks.set(2, link);
  const nameTag = document.querySelector<HTMLElement>('.netname');
  nameTag?.click();
  expect(voice.mutedIds.has(2)).toBe(true);
  nameTag?.click();
  expect(voice.mutedIds.has(2)).toBe(false);
  expect(shownTexts).toEqual(['Você não ouve mais Beto.', 'Você volta a ouvir Beto.']);
  netDropPeer(2);
  expect([voiceLinks.size, net.peers.size]).toEqual([0, 0]);
  restore();
});

test('turning all voices off also turns the microphone off, and a refused microphone stays off', async () => {
  const mic = new AudioContext().createMediaStreamDestination().stream;
  const getUserMedia = vi
    .spyOn(navigator.mediaDevices, 'getUserMedia')
    .mockRejectedValueOnce(new Error());
  await voiceMic(true);
  expect(voice.isMicOn).toBe(false);
  getUserMedia.mockResolvedValue(mic);
  await voiceMic(true);
  expect(voice.isMicOn).toBe(true);
  voiceDeaf(true);
  await vi.waitFor(() => expect(voice.isMicOn).toBe(false));
  await voiceMic(true);
  expect(voice.isDeafened).toBe(false);
});

test('after the headset was unplugged, turning the microphone on uses another one', async () => {
  const mics = [1, 2].map(() => new AudioContext().createMediaStreamDestination().stream);
  const getUserMedia = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  for (const mic of mics) getUserMedia.mockResolvedValueOnce(mic);
  const replaceTrack = vi.fn(async (_track: MediaStreamTrack | null) => {});
  voiceLinks.set(2, { id: 2, transceiver: { sender: { replaceTrack } } as unknown } as VoiceLink);
  voice.micStream = null;
  await voiceMic(true);
  mics[0]?.getAudioTracks()[0]?.dispatchEvent(new Event('ended'));
  expect(voice.isMicOn).toBe(false);
  await voiceMic(true);
  const [firstTrack, trackWhileOff, secondTrack] = replaceTrack.mock.calls.map(([track]) => track);
  expect([trackWhileOff, voice.micStream]).toEqual([null, mics[1]]);
  expect(secondTrack).toBeInstanceOf(MediaStreamTrack);
  expect(secondTrack).not.toBe(firstTrack);
  await voiceMic(false);
  voiceLinks.clear();
  vi.restoreAllMocks();
});

test('repeated offers from a player leave only one audio source connected', async () => {
  const createSource = vi.spyOn(AudioContext.prototype, 'createMediaStreamSource');
  const disconnect = vi.spyOn(AudioNode.prototype, 'disconnect');
  const sources = () => createSource.mock.results.map(({ value }) => value);
  const connectedCount = () =>
    sources().filter((one) => !disconnect.mock.contexts.includes(one)).length;
  const answers: RTCSessionDescriptionInit[] = [];
  const restore = netSend.replace((frame) => {
    const { sdp } = (frame as { d: { sdp?: RTCSessionDescriptionInit } }).d;
    if (sdp) answers.push(sdp);
    return true;
  });
  netPeer(2, 'Beto');
  const remoteConnection = new RTCPeerConnection();
  const transceiver = remoteConnection.addTransceiver('audio');
  for (let round = 1; round <= 5; round++) {
    transceiver.direction = round % 2 ? 'sendrecv' : 'inactive';
    await remoteConnection.setLocalDescription(await remoteConnection.createOffer());
    handleRelayedMessage(2, { k: 'rtc', sdp: remoteConnection.localDescription?.toJSON() });
    await vi.waitFor(() => expect(answers).toHaveLength(round));
    await remoteConnection.setRemoteDescription(answers[round - 1] as RTCSessionDescriptionInit);
  }
  expect([sources().length, connectedCount()]).toEqual([3, 1]);
  netDropPeer(2);
  expect(connectedCount()).toBe(0);
  remoteConnection.close();
  restore();
  vi.restoreAllMocks();
});

test('an unblocked player is connected again, whichever device sends the offer', async () => {
  const sent: unknown[] = [];
  const restore = netSend.replace((frame) => !!sent.push((frame as { d: object }).d));
  const close = vi.fn();
  netPeer(4, 'Davi');
  voiceLinks.set(4, { id: 4, connection: { close } as unknown } as VoiceLink);
  net.me = { id: 9, nick: 'Ana' };
  reconnectVoice(4);
  expect(sent).toEqual([{ k: 'rtc', anew: 1 }]);
  voiceLinks.set(4, { id: 4, connection: { close } as unknown } as VoiceLink);
  net.me = { id: 1, nick: 'Ana' };
  handleRelayedMessage(4, sent.pop());
  const offer = { k: 'rtc', sdp: expect.objectContaining({ type: 'offer' }) };
  await vi.waitFor(() => expect(sent).toContainEqual(offer));
  expect(close).toHaveBeenCalledTimes(2);
  netDropPeer(4);
  net.me = null;
  restore();
});

test('a player who blocks and unblocks another one five times in a row is connected again', async () => {
  const descriptions: RTCSessionDescriptionInit[] = [];
  const restore = netSend.replace((frame) => {
    const { sdp } = (frame as { d: { sdp?: RTCSessionDescriptionInit } }).d;
    if (sdp) descriptions.push(sdp);
    return true;
  });
  const ownId = 6;
  net.me = { id: ownId, nick: 'Ana' };
  for (const id of [5, 7]) {
    netPeer(id, 'Eva');
    for (let round = 1; round <= 5; round++) {
      const remoteConnection = new RTCPeerConnection();
      handleRelayedMessage(id, { k: 'rtc', anew: 1 });
      // of the two devices, the one with the lower id sends the offer
      if (ownId < id)
        await remoteConnection.setRemoteDescription(await vi.waitUntil(() => descriptions.pop()));
      else remoteConnection.addTransceiver('audio');
      await remoteConnection.setLocalDescription();
      handleRelayedMessage(id, { k: 'rtc', sdp: remoteConnection.localDescription?.toJSON() });
      await vi.waitUntil(() => voiceLinks.get(id)?.connection.signalingState === 'stable');
      if (ownId > id) await vi.waitUntil(() => descriptions.pop());
      remoteConnection.close();
    }
    netDropPeer(id);
  }
  net.me = null;
  restore();
});

test.each([2, 60])('an offer with %i audio streams is ignored', async (voiceCount) => {
  const sent = vi.fn(() => true);
  const restore = netSend.replace(sent);
  netPeer(3, 'Caio');
  const remoteConnection = new RTCPeerConnection();
  for (let index = 0; index < voiceCount; index++) remoteConnection.addTransceiver('audio');
  handleRelayedMessage(3, { k: 'rtc', sdp: await remoteConnection.createOffer() });
  await new Promise((done) => setTimeout(done, 300));
  expect([voiceLinks.has(3), sent.mock.calls.length]).toEqual([false, 0]);
  netDropPeer(3);
  remoteConnection.close();
  restore();
});

test('the STUN and TURN servers are requested again after a failure, and after some hours', async () => {
  const serverList = (urls: string) => [{ urls }];
  const requestServers = vi
    .fn(requestIceServers)
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce(serverList('turn:morning'))
    .mockResolvedValueOnce(serverList('turn:evening'));
  const restore = requestIceServers.replace(requestServers);
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime(Date.now() + 86_400_000);
  const urls = async () => (await voiceIce())[0]?.urls;
  const [fallbackUrl, sharedUrl, morningUrl, reusedUrl] = [
    ...(await Promise.all([urls(), urls()])),
    await urls(),
    await urls(),
  ];
  vi.setSystemTime(Date.now() + 12 * 3600_000);
  expect([fallbackUrl === sharedUrl, morningUrl, reusedUrl, await urls()]).toEqual([
    true,
    'turn:morning',
    'turn:morning',
    'turn:evening',
  ]);
  vi.useRealTimers();
  restore();
});

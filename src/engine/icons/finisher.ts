import { type Finish, finish } from './finish';

// The worker that finishes photographs: each comes with the port that waits for it.
addEventListener('message', async ({ data, ports }: MessageEvent<Finish>) => {
  ports[0]?.postMessage(await finish(data).catch(() => null));
});

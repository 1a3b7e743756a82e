import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { answer, newServer } from './server';

test('the server of the lives takes and refuses farms as the real one does', async () => {
  const own = newServer();
  const json = { 'content-type': 'application/json' };
  /** What both say; of their sign-ins each has its own. */
  const ask = async (method: string, path: string, tokens = ['', ''], body?: object) => {
    const headers = { ...json, authorization: `Bearer ${tokens[0]}` };
    const real = await commands.askServer(method, path, headers, body && JSON.stringify(body));
    const [status, data] = answer(own, `${method} ${path}`, tokens[1] ?? '', body);
    return [
      { status: real.status, data: JSON.parse(real.text || 'null') },
      { status, data: data as Record<string, unknown> | undefined },
    ] as const;
  };
  const credentials = { nick: `Vida${Date.now() % 1e7}`, password: 'segredo' };
  const devices: string[][] = [];
  for (const path of ['/register', '/login']) {
    const both = await ask('POST', path, undefined, credentials);
    devices.push(both.map(({ data }) => `${data?.token}`));
  }
  const said: unknown[][] = [[], []];
  const any = <T>(list: readonly T[]) => list[Math.floor(Math.random() * list.length)] as T;
  const turn = (n: number) => [any(['a', 'b', 'c']), any([n, n - 1])] as const;
  for (let n = 2; n < 20; n++) {
    const [vez, em] = turn(n);
    const linha = { vez, em, antes: [turn(n - 1)], deixou: any([[], [turn(n)]]) };
    const upload = { data: { day: n, savedAt: n, linha } };
    for (const [method, body] of [['PUT', upload], ['GET']] as const) {
      const both = await ask(method, '/save/solo', any(devices), body);
      for (const [i, { status, data }] of both.entries()) {
        said[i]?.push([method, status, data?.data]);
      }
    }
  }
  expect(said[1]).toEqual(said[0]);
});

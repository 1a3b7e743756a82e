/**
 * Waits until the page has handled pending timers and promises, such as a test's immediate response to a request. Takes
 * several short pauses, because on a busy machine the page might do nothing during a single one.
 */
export async function waitForPendingWork(turns = 15) {
  for (let turn = 0; turn < turns; turn++) await new Promise((done) => setTimeout(done, 4));
}

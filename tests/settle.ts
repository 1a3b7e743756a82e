/**
 * Lets the page do what it has begun, answers that a test gives at once included: by turns, since on a busy machine
 * a single pause may be over before it has had one.
 */
export async function settle(turns = 15) {
  for (let turn = 0; turn < turns; turn++) await new Promise((done) => setTimeout(done, 4));
}

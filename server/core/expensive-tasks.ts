import { HTTPException } from 'hono/http-exception';
import { type Client, networksOf, refuseWithDelay } from './http';

// Runs expensive tasks, such as hashing passwords, a few at a time. Tasks from different networks take turns, so a
// client that sends many requests delays mostly its own.

interface Task extends Client {
  /** the networks that contain the client, the widest first */
  networks: readonly string[];
  start(): void;
  reject(error: HTTPException): void;
}

/** Maximum number of tasks that run at the same time. Each occupies a thread, and reading files needs threads, too. */
const MAX_RUNNING_TASKS = 2;
let runningTaskCount = 0;
/** Waiting tasks, in the order in which they will run. */
let waitingTasks: Task[] = [];
/** Average duration of the last tasks, in ms. */
let averageTaskDuration = 250;
/** Maximum expected waiting time, in seconds. The real one may be longer, and a page gives up after twelve seconds. */
const MAX_WAIT_SECONDS = 8;
/** Maximum time after which a refused client should retry, in seconds. */
const MAX_RETRY_SECONDS = 60;
/** Refused clients, with the time in ms when they will retry. Clients that are refused later get a later time. */
let expectedRetries: { networks: readonly string[]; retryTime: number }[] = [];

/** Sorts tasks so that the widest networks take turns, and within each of them its smaller networks. */
export function sortByTurns<Item extends { networks: readonly string[] }>(
  tasks: readonly Item[],
  networkLevel = 0,
): Item[] {
  if (tasks[0]?.networks[networkLevel] === undefined) return [...tasks];
  const tasksByNetwork = new Map<string | undefined, Item[]>();
  for (const task of tasks) {
    const networkTasks = tasksByNetwork.get(task.networks[networkLevel]);
    if (networkTasks) networkTasks.push(task);
    else tasksByNetwork.set(task.networks[networkLevel], [task]);
  }
  return [...tasksByNetwork.values()]
    .flatMap((networkTasks) =>
      sortByTurns(networkTasks, networkLevel + 1).map((task, round) => ({ task, round })),
    )
    .sort((a, b) => a.round - b.round)
    .map(({ task }) => task);
}

/** Rejects the waiting tasks whose clients have disconnected, and returns the others. */
function rejectDisconnectedClients(): Task[] {
  for (const { hasDisconnected, reject } of waitingTasks)
    if (hasDisconnected()) reject(new HTTPException(408));
  return waitingTasks.filter(({ hasDisconnected }) => !hasDisconnected());
}

/** Returns the expected number of seconds until a waiting task has run. */
const estimateWaitSeconds = <Item>(tasks: readonly Item[], task: Item) =>
  Math.ceil(((tasks.indexOf(task) + 1) * averageTaskDuration) / MAX_RUNNING_TASKS / 1000);

/** Waits until a client's task may run. If that would take too long, refuses the client and says when to retry. */
const waitForTurn = (client: Client) =>
  new Promise<void>((start, reject) => {
    const ownTask = { ...client, networks: networksOf(client.address), start, reject };
    const sortedTasks = sortByTurns([...rejectDisconnectedClients(), ownTask]);
    if (estimateWaitSeconds(sortedTasks, ownTask) <= MAX_WAIT_SECONDS) {
      waitingTasks = sortedTasks;
      return;
    }
    const now = Date.now();
    expectedRetries = expectedRetries.filter(({ retryTime }) => retryTime > now);
    const retry = { networks: ownTask.networks, retryTime: 0 };
    const seconds = Math.min(
      MAX_RETRY_SECONDS,
      estimateWaitSeconds(sortByTurns([...waitingTasks, ...expectedRetries, retry]), retry),
    );
    retry.retryTime = now + seconds * 1000;
    if (seconds < MAX_RETRY_SECONDS) expectedRetries.push(retry);
    const refusalText = `Muita gente está entrando agora. Tente de novo em ${seconds} segundos.`;
    refuseWithDelay(refusalText, seconds).catch(reject);
  });

/** Runs a client's work as soon as fewer than MAX_RUNNING_TASKS are running and it is the client's turn. */
export async function runInTurn<Result>(
  client: Client,
  runWork: () => Promise<Result>,
): Promise<Result> {
  if (runningTaskCount < MAX_RUNNING_TASKS) runningTaskCount++;
  else await waitForTurn(client);
  try {
    client.onTurn?.();
    const startTime = performance.now();
    const result = await runWork();
    averageTaskDuration += (performance.now() - startTime - averageTaskDuration) / 10;
    return result;
  } finally {
    waitingTasks = rejectDisconnectedClients();
    const nextTask = waitingTasks.shift();
    if (nextTask) nextTask.start();
    else runningTaskCount--;
  }
}

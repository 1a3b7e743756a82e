// Installs what the project needs: its packages, and a browser for the tests.
import { exec, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));
export const isWindows = process.platform === 'win32';

// many systems have an older Node.js, which Vite doesn't support
const [majorVersion = 0, minorVersion = 0] = process.versions.node.split('.').map(Number);
if (
  !(
    majorVersion > 22 ||
    (majorVersion === 22 && minorVersion >= 12) ||
    (majorVersion === 20 && minorVersion >= 19)
  )
) {
  console.error(`Tralvina needs Node.js 20.19, or 22.12 and newer; this is ${process.version}.`);
  process.exit(1);
}

/** Runs a command in the project's folder and returns its exit status; null if it was killed. */
function runCommand(command, args, env = {}) {
  const options = { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } };
  // on Windows, npm needs a shell, which takes a single line; our arguments contain no spaces
  const { status, error } = isWindows
    ? spawnSync([command, ...args].join(' '), { ...options, shell: true })
    : spawnSync(command, args, options);
  if (error) console.error(`${command}: ${error.message}`);
  return status;
}
const commandSucceeds = (...command) => runCommand(...command) === 0;

/** Runs a command in the project's folder; if it fails, exits. */
export function runOrExit(command, args, env) {
  if (!commandSucceeds(command, args, env)) process.exit(1);
}

/** Runs commands in parallel and prints the output of each when it has ended. If any fails, exits. */
export async function runInParallel(...commands) {
  const results = commands.map(
    (command) =>
      new Promise((done) =>
        exec(command, { cwd: root, maxBuffer: Infinity }, (error, ...output) => {
          // says which command has failed, because one that was killed has printed no error
          if (error) output.push(`${command}: failed (${error.signal ?? error.code})\n`);
          process.stdout.write(output.join(''), () => done(!error));
        }),
      ),
  );
  if ((await Promise.all(results)).includes(false)) process.exit(1);
}

/** Returns a lock file's packages by their paths. npm also writes such a file for what it has installed. */
function readLockFile(...path) {
  const file = join(root, ...path);
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : undefined;
}
const installedPackages = () => readLockFile('node_modules', '.package-lock.json');

/** True if any packages are installed. */
export const hasPackages = () => installedPackages() !== undefined;

/** Compiles better-sqlite3, the database package, again if it was built for another version of Node.js. */
function ensureDatabasePackageWorks() {
  try {
    new (createRequire(import.meta.url)('better-sqlite3'))(':memory:').close();
  } catch {
    console.log(
      `better-sqlite3 was built for another version of Node.js than ${process.version}. Compiling it again may take some minutes.`,
    );
    runOrExit('npm', ['rebuild', 'better-sqlite3']);
  }
}

/** File that exists only while packages are updated. If it is there before an update, the last one was interrupted. */
const UPDATE_MARKER = join(root, 'node_modules', '.exchange');

/** Installs the packages if one is missing or has another version than in the lock file. */
export function installPackages(needsDevPackages = true) {
  const packagesByPath = installedPackages() ?? {};
  const isInstalled = ([path, { version, dev, optional, devOptional }]) =>
    path === '' || // the project itself
    packagesByPath[path]?.version === version ||
    (!packagesByPath[path] && (optional || devOptional)) || // for another operating system
    (dev && !needsDevPackages);
  const wasInterrupted = existsSync(UPDATE_MARKER);
  if (wasInterrupted || !Object.entries(readLockFile('package-lock.json')).every(isInstalled)) {
    // given explicitly, because npm's settings on this machine may say otherwise
    const npmOptions = [
      needsDevPackages ? '--include=dev' : '--omit=dev',
      '--no-audit',
      '--no-fund',
    ];
    if (wasInterrupted || !hasPackages()) runOrExit('npm', ['ci', ...npmOptions]);
    else updatePackages(npmOptions);
  }
  ensureDatabasePackageWorks();
}

/** Updates packages. If there is no connection, the old ones stay, while `npm ci` would delete them first. */
function updatePackages(npmOptions) {
  writeFileSync(UPDATE_MARKER, '');
  const status = runCommand('npm', ['install', '--no-save', ...npmOptions]);
  // unless it was killed, npm has restored the old packages after a failure
  if (status !== null) rmSync(UPDATE_MARKER);
  if (status !== 0) process.exit(1);
}

const VITE_FOLDER = join('node_modules', 'vite');

/** True if the development packages are installed. The built game runs without them. */
export const canBuild = () => existsSync(join(root, VITE_FOLDER));

/** Installs the packages. Leaves out the development packages if only the others were installed before. */
export function refreshPackages() {
  const packagesByPath = installedPackages();
  installPackages(!packagesByPath || 'node_modules/vite' in packagesByPath);
}

/** If the game isn't built, prints how to build it and exits. */
export function exitUnlessBuilt() {
  if (existsSync(join(root, 'dist-server')) && existsSync(join(root, 'dist'))) return;
  console.error('The game is not built yet: run `npm ci` and `npm run build`.');
  process.exit(1);
}

/** Builds the page and the server. Without the development packages, they must be built already. */
export function build() {
  if (canBuild())
    runOrExit('node', [join(VITE_FOLDER, 'bin', 'vite.js'), 'build', '--logLevel', 'warn']);
  else exitUnlessBuilt();
}

const BROWSER_NAMES = isWindows
  ? ['chrome.exe', 'Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe']
  : ['chromium', 'chromium-browser', 'google-chrome', 'chrome'];
/** Environment variables with the folders where Windows installs programs: browsers are rarely in its PATH. */
const PROGRAM_FOLDER_VARIABLES = ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'];

function findBrowserOnPath() {
  const { env } = process;
  const folders = (env.PATH ?? '').split(delimiter);
  if (isWindows) folders.push(...PROGRAM_FOLDER_VARIABLES.flatMap((name) => env[name] ?? []));
  return BROWSER_NAMES.flatMap((name) => folders.map((folder) => join(folder, name))).find(
    existsSync,
  );
}

/** Returns the path of an installed Chromium, if there is one. */
const findInstalledBrowser = () => process.env.BROWSER_PATH || findBrowserOnPath();

function installBrowser() {
  const environment = { DEBIAN_FRONTEND: 'noninteractive' };
  if (!commandSucceeds('apt-get', ['update', '-qq'], environment)) return;
  commandSucceeds('apt-get', ['install', '-y', '-qq', 'chromium'], environment);
}

/** Returns the path of a Chromium. If there is none, installs it as root on Debian, and exits elsewhere. */
export function findOrInstallBrowser() {
  const chosenBrowser = process.env.BROWSER_PATH;
  const mayInstall = process.getuid?.() === 0 && existsSync('/etc/debian_version');
  if (!chosenBrowser && !findBrowserOnPath() && mayInstall) installBrowser();
  const browser = chosenBrowser || findBrowserOnPath();
  if (browser && existsSync(browser)) return browser;
  console.error(
    chosenBrowser
      ? `BROWSER_PATH names ${chosenBrowser}, but that file doesn't exist.`
      : 'The tests need Chromium, which was not found: install it, or set BROWSER_PATH to its path.',
  );
  process.exit(1);
}

/** Chromium's options for tests: it renders without a graphics card, and plays sounds before the first click. */
export const browserArgs = [
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
];

/**
 * Returns the browser's launch options for tests. GPU compositing is off, because it would take seconds without a
 * graphics card. Scripts get a single thread, because on a busy machine several threads only slow each other down.
 */
export const testBrowserOptions = () => ({
  executablePath: findInstalledBrowser(),
  args: [...browserArgs, '--disable-gpu-compositing', '--js-flags=--single-threaded'],
});

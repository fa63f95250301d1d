// Plain JavaScript, because the start script needs it on a computer where nothing has been installed yet.
import { accessSync, constants, statSync } from 'node:fs';
import path from 'node:path';

/** The oldest version that knows all words of the pages. */
export const OLDEST_BROWSER = 140;

const COMMANDS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];

const MAC = ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap((name) =>
  ['/Applications', `${process.env.HOME}/Applications`].map((folder) => `${folder}/${name}.app/Contents/MacOS/${name}`),
);

const WINDOWS = ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((variable) =>
  [
    'Google\\Chrome\\Application\\chrome.exe',
    'Chromium\\Application\\chrome.exe',
    'Microsoft\\Edge\\Application\\msedge.exe',
  ]
    .filter(() => process.env[variable])
    .map((file) => `${process.env[variable]}\\${file}`),
);

export function findBrowser(environment = process.env) {
  const named = environment.KESTRANE_BROWSER;
  if (named) return onPath(named, environment) ?? programsOf(named).find(isProgram) ?? null;
  if (process.platform === 'darwin') return MAC.find(isProgram) ?? null;
  if (process.platform === 'win32') return WINDOWS.find(isProgram) ?? null;
  for (const command of COMMANDS) {
    const found = onPath(command, environment);
    if (found) return found;
  }
  return null;
}

function onPath(command, environment) {
  if (command !== path.basename(command)) return null;
  const folders = (environment.PATH ?? '').split(path.delimiter);
  return folders.flatMap((folder) => programsOf(path.join(folder, command))).find(isProgram) ?? null;
}

/** On a Mac people name the folder that they see as the application, on Windows they leave ".exe" out. */
function programsOf(file) {
  return [file, `${file}.exe`, path.join(file, 'Contents', 'MacOS', path.parse(file).name)];
}

function isProgram(file) {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}

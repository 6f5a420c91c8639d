import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];
/** Every Windows PC has the second. */
const WINDOWS_PROGRAMS = ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'];

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The Chromium named by `CHROMIUM_PATH`, else the first one that is installed; none when there is none. */
export function findChromium(): string | undefined {
  const { CHROMIUM_PATH, PATH = '', ProgramFiles = '', 'ProgramFiles(x86)': ProgramFiles32 = '' } = process.env;
  if (CHROMIUM_PATH) return CHROMIUM_PATH;
  const [names, folders] =
    process.platform === 'win32' ? [WINDOWS_PROGRAMS, [ProgramFiles, ProgramFiles32]] : [NAMES, PATH.split(delimiter)];
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable);
}

/*
 * Links a page to Electron's main process: calls go out through `invoke`, and pushed events arrive
 * on one channel, from which `listeners` hands them on by name.
 */
import { contextBridge, ipcRenderer, webUtils } from 'electron';
import { keepAddress } from '../keep-address.page.ts';
import { Listeners } from '../listeners.ts';
import type { PagePort, Value } from '../shell.ts';

keepAddress();

const listeners = new Listeners<string, Value>();
ipcRenderer.on('push', (_event, name: string, value: Value) => listeners.emit(name, value));

function pathOf(file: File): string {
  try {
    return webUtils.getPathForFile(file);
  } catch {
    return ''; // not a file
  }
}

export const port: PagePort = {
  call: (name, args) => ipcRenderer.invoke('call', name, args),
  on: (event, listener) => listeners.on(event, listener),
  // A failed lookup leaves '' in its place, so each path keeps the index of its file.
  pathsOf: async (files) => files.map(pathOf),
};

/** Gives the page the bridge's objects under their names. */
export function expose(globals: Record<string, object>): void {
  for (const [name, value] of Object.entries(globals)) contextBridge.exposeInMainWorld(name, value);
}

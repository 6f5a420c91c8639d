import { contextBridge, ipcRenderer, webUtils } from 'electron';
import type { PagePort } from '../shell.ts';

export const port: PagePort = {
  call: (name, args) => ipcRenderer.invoke('call', name, args),
  on(event, listener) {
    const receive = (_event: unknown, name: string, value: Parameters<typeof listener>[0]) => {
      if (name === event) listener(value);
    };
    ipcRenderer.on('push', receive);
    return () => ipcRenderer.off('push', receive);
  },
  pathsOf: async (files) => files.map((file) => (file instanceof File ? webUtils.getPathForFile(file) : '')),
};

/** Gives the page the bridge's objects under their names. */
export function expose(globals: Record<string, object>): void {
  for (const [name, value] of Object.entries(globals)) contextBridge.exposeInMainWorld(name, value);
}

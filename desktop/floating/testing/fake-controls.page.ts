import type { FloatingControls } from '../../../common/bridge.ts';

/** What the page has asked for. */
export const calls: string[] = [];
/** Every action fails with this message while it holds one. */
export const failure = { message: '' };

const floatingControls: FloatingControls = {
  language: async () => 'en',
  action: async (name) => {
    calls.push(name);
    if (failure.message) throw new Error(failure.message);
    return true;
  },
};
Object.assign(globalThis, { floatingControls });

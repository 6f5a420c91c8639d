import { byId } from '../../../common/page/by-id.ts';
import type { Area, Desk } from '../desk.ts';
import { moveAlongTabs, setSelected } from '../kit/controls.ts';
import { drawFeatures } from './about-page.ts';
import { createDuckingPage } from './ducking-page.ts';
import { createGeneralPage } from './general-page.ts';
import { createKeysPage, type KeyRegistry } from './keys-page.ts';
import { createOutputPage } from './output-page.ts';
import type { SettingsPage } from './settings-page.ts';

export interface SettingsLinks {
  shortcuts: KeyRegistry;
  showPanel(name: 'settings' | 'pads'): void;
  /** Fills the lists of audio devices. */
  refreshDevices(): Promise<void>;
  /** Hands all levels to the engine. */
  applyLevels(): void;
  run(id: '__manual_duck'): Promise<void>;
}

/** The pages of settings. They can be reached while the room is locked: the PC's own work on. */
export function createSettings(
  desk: Desk,
  { shortcuts, showPanel, refreshDevices, applyLevels, run }: SettingsLinks,
): Area {
  const pages: Readonly<Record<string, SettingsPage>> = {
    general: createGeneralPage(desk),
    keys: createKeysPage(desk, shortcuts),
    output: createOutputPage(desk, refreshDevices),
    ducking: createDuckingPage(desk, { applyLevels, duck: () => run('__manual_duck') }),
    about: {},
  };
  const tabs = [...byId('settings-tabs').querySelectorAll<HTMLElement>('.st-tab')];
  /** The page that the panel shows when it is brought up next. */
  let next = 'general';

  function show(name: string): void {
    for (const tab of tabs) setSelected(tab, tab.dataset.page === name);
    for (const id of Object.keys(pages)) byId(`settings-${id}`).hidden = id !== name;
    pages[name]?.draw?.();
    void desk.act(() => pages[name]?.open?.());
  }

  drawFeatures();
  byId('settings-tabs').addEventListener('keydown', moveAlongTabs);
  for (const tab of tabs) tab.addEventListener('click', () => show(tab.dataset.page ?? ''));
  byId('settings-close').addEventListener('click', () => showPanel('pads'));
  byId('output-button').addEventListener('click', () => {
    next = 'output';
    showPanel('settings');
  });

  return {
    // Keys can also be turned on and off from the playback bar.
    draw: () => pages.keys?.draw?.(),
    follow: (status) => {
      for (const page of Object.values(pages)) page.follow?.(status);
    },
    onPanel: (panel) => {
      if (panel !== 'settings') return;
      show(next);
      next = 'general';
    },
    start: async () => {
      for (const page of Object.values(pages)) {
        page.draw?.();
        await desk.act(() => page.start?.());
      }
    },
  };
}

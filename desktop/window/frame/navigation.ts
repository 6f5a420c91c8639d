/*
 * Keeps one panel of the window visible, together with the rail section, tab and head controls
 * that belong to it. Clicks on a section or tab end in `showPanel` or `showLive`; these store the
 * panel, and `draw` turns it and the lock into `hidden` flags and marks. The `active` class on the
 * tabs is itself state: the section to light is read back from it, so tabs must be marked before
 * `#markSection` runs. Nothing here watches the lock, so a change of it shows only at the next
 * `draw`.
 */
import { byId } from '../../../common/page/by-id.ts';
import type { PanelName } from '../desk.ts';
import type { LivePanel } from '../panel/live-panel.tsx';

/** Moves the MC between the sections of the rail, their pages and the panels that show them. */
export class Navigation {
  readonly #head = byId('page-head');
  readonly #lock = byId('room-lock');
  readonly #panels = {
    pads: byId('pads-panel'),
    library: byId('library-panel'),
    music: byId('music-panel'),
    live: byId('live-panel'),
    settings: byId('settings-panel'),
  };
  readonly #sections = [...document.querySelectorAll<HTMLElement>('.rail [data-section]')];
  /**
   * Needs `#head` to be set already: field initialisers run from top to bottom.
   */
  readonly #tabs = [...this.#head.querySelectorAll<HTMLElement>('.st-tab')];
  /** The page last used in each section. */
  readonly #lastPages = new Map<string, HTMLElement>();
  #panel: PanelName = 'pads';

  readonly #isLocked: () => boolean;
  readonly #live: Pick<LivePanel, 'show' | 'refresh'>;
  readonly #onPanel: (panel: PanelName) => void;

  constructor({
    isLocked,
    live,
    onPanel,
  }: {
    isLocked: () => boolean;
    live: Pick<LivePanel, 'show' | 'refresh'>;
    /** Called whenever a panel has been brought up. */
    onPanel: (panel: PanelName) => void;
  }) {
    this.#isLocked = isLocked;
    this.#live = live;
    this.#onPanel = onPanel;

    for (const section of this.#sections) {
      section.addEventListener('click', () => this.openSection(section.dataset.section ?? ''));
      // A title in the markup wins; otherwise the label's text becomes the tooltip.
      section.title ||= section.querySelector('.label')?.textContent ?? '';
    }
    for (const tab of this.#tabs) {
      tab.addEventListener('click', () => this.#openTab(tab));
      tab.title ||= tab.textContent;
    }
  }

  /** While the room is locked only the settings can be reached; the lock screen stands in for everything else. */
  showPanel(name: PanelName): void {
    const isLocked = this.#isLocked();
    // A locked room falls back to the pads, so unlocking and drawing again lands there and not on
    // the panel that was refused.
    this.#panel = isLocked && name !== 'settings' ? 'pads' : name;
    // Live tabs lose their mark before `draw`, or `#markSection` could find an old live page as
    // the active tab.
    if (name !== 'live') this.#markLivePage(undefined);
    this.draw();
    if (isLocked && name !== 'settings') return;
    if (name === 'live') void this.#live.refresh(false);
    this.#onPanel(name);
  }

  /** Brings up a page of the live panel, also when another live page asks for it. */
  showLive(page: string): void {
    this.showPanel('live');
    if (this.#isLocked()) return;
    this.#live.show(page);
    this.#markLivePage(page);
    // The `draw` inside `showPanel` ran before this page was marked, so the section has to be
    // worked out again.
    this.#markSection();
  }

  openSection(section: string): void {
    // Other sections go through a click on a tab, the one last used or else the first, so that
    // opening a section takes the same path as choosing its page.
    if (section === 'settings') this.showPanel('settings');
    else (this.#lastPages.get(section) ?? this.#tabsOf(section)?.querySelector<HTMLElement>('.st-tab'))?.click();
  }

  /** Shows the chosen panel, or the lock screen while the room is locked. */
  draw(): void {
    const isLocked = this.#isLocked();
    for (const [name, panel] of Object.entries(this.#panels)) {
      panel.hidden = name !== this.#panel || (isLocked && name !== 'settings');
    }
    this.#lock.hidden = !isLocked;
    this.#lock.classList.toggle('compact', this.#panel === 'settings');
    for (const control of this.#head.querySelectorAll<HTMLElement>('[data-with-panel]')) {
      control.hidden = isLocked || control.dataset.withPanel !== this.#panel;
    }
    // Tabs without `data-panel` are skipped, which leaves the marks of the live pages as they are.
    for (const tab of this.#tabs) if (tab.dataset.panel) mark(tab, tab.dataset.panel === this.#panel);
    this.#markSection();
  }

  #openTab(tab: HTMLElement): void {
    const { livePage, panel } = tab.dataset;
    if (livePage) this.showLive(livePage);
    else if (panel === 'pads' || panel === 'library' || panel === 'music') this.showPanel(panel);
  }

  #markLivePage(page: string | undefined): void {
    for (const tab of this.#tabs) if (tab.dataset.livePage) mark(tab, tab.dataset.livePage === page);
  }

  /** Lights the section of what is shown, and offers its pages. */
  #markSection(): void {
    const tab = this.#tabs.find((candidate) => candidate.classList.contains('active'));
    const section = this.#panel === 'settings' ? 'settings' : (sectionOf(tab) ?? 'ops');
    // The settings are left out, so that a visit to them doesn't change where a section reopens.
    if (tab && this.#panel !== 'settings') this.#lastPages.set(section, tab);
    for (const button of this.#sections) {
      const isShown = button.dataset.section === section;
      button.classList.toggle('active', isShown);
      button.ariaCurrent = isShown ? 'page' : null;
      if (isShown) byId('page-title').textContent = button.querySelector('.label')?.textContent ?? '';
    }
    for (const group of this.#head.querySelectorAll<HTMLElement>('[data-tabs-of]')) {
      group.hidden = group.dataset.tabsOf !== section;
    }
    const pages = this.#tabsOf(section);
    // The head is worth its space only with a choice in it: a single tab and no action hides it,
    // two tabs or one action show it.
    const offers = pages ? pages.querySelectorAll('.st-tab').length > 1 || pages.querySelector('[data-action]') : false;
    this.#head.hidden = !offers;
  }

  #tabsOf(section: string): HTMLElement | null {
    return this.#head.querySelector(`[data-tabs-of="${section}"]`);
  }
}

function sectionOf(tab: HTMLElement | undefined): string | undefined {
  return tab?.closest<HTMLElement>('[data-tabs-of]')?.dataset.tabsOf;
}

function mark(tab: HTMLElement, active: boolean): void {
  tab.classList.toggle('active', active);
  tab.ariaCurrent = active ? 'page' : null;
}

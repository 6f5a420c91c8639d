import { byId } from '../../../common/page/by-id.ts';
import type { RoomAppearance } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area } from '../desk.ts';
import { btn, el } from '../kit/elements.ts';
import { moveFocus } from '../kit/menu.ts';
import { ROOM_COLOR_ROLES, roomColors } from './room-colors.ts';
import { chooseTheme, shownTheme, THEMES } from './themes.ts';

export interface Appearance extends Area {
  /** Shows a room's colour that isn't saved yet; without one, the saved colour again. */
  preview(appearance?: RoomAppearance): void;
}

/** The colours of the window: the theme chosen on this PC, tinted by the open room's own colour. */
export function createAppearance(): Appearance {
  let saved: RoomAppearance | undefined;
  let previewed: RoomAppearance | undefined;

  function tint(): void {
    const { style } = document.documentElement;
    const colors = roomColors((previewed ?? saved)?.color, shownTheme());
    for (const role of ROOM_COLOR_ROLES) style.setProperty(`--${role}`, colors[role] ?? null);
  }

  wireThemeMenu(tint);
  return {
    draw: (room) => {
      saved = room?.appearance;
      tint();
    },
    preview: (appearance) => {
      previewed = appearance;
      tint();
    },
  };
}

/** The menu of themes. The page itself opens it at its button and closes it on Escape or a press elsewhere. */
function wireThemeMenu(onChange: () => void): void {
  const button = byId('theme-button');
  const menu = byId('theme-menu');
  const items = THEMES.map(({ id, name, accent, background }) => {
    const item = btn('', '', () => {
      chooseTheme(id);
      markChosen();
      onChange();
      menu.hidePopover();
    });
    item.role = 'menuitemradio';
    item.dataset.choice = id;
    item.append(swatch(accent), swatch(background), tr(name));
    return item;
  });

  function markChosen(): void {
    for (const item of items) {
      const isChosen = item.dataset.choice === shownTheme();
      item.ariaChecked = String(isChosen);
      item.tabIndex = isChosen ? 0 : -1;
      // The focus goes there when the menu opens.
      item.autofocus = isChosen;
    }
  }

  byId('themes').append(...items);
  markChosen();
  menu.addEventListener('beforetoggle', ({ newState }) => {
    button.ariaExpanded = String(newState === 'open');
  });
  menu.addEventListener('keydown', (event) => {
    moveFocus(event);
    // The page closes the menu; no shortcut hears the key.
    if (event.key === 'Escape') event.stopPropagation();
  });
  menu.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget !== button && !(relatedTarget instanceof Node && menu.contains(relatedTarget)))
      menu.hidePopover();
  });
  button.addEventListener('keydown', (event) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    menu.showPopover();
  });
  addEventListener('resize', () => menu.hidePopover());
}

function swatch(color: string): HTMLElement {
  const spot = el('i', 'swatch');
  spot.style.background = color;
  return spot;
}

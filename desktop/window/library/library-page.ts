/*
 * Shows the library's files by search and source, and runs what the buttons of their rows ask for.
 * The filters and the opening of the panel both lead to `draw`, which stops early when the panel
 * is hidden or nothing it depends on has changed. A click goes the other way: the row's id gives
 * the file and the button's action one of `doings`, run through `act` so that a failure becomes a
 * notice.
 */
import { byId } from '../../../common/page/by-id.ts';
import type { Asset } from '../../../common/room/library.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area, Desk } from '../desk.ts';
import type { TrackEditorTarget } from '../editor/target.ts';
import { busyWhile } from '../kit/controls.ts';
import { el, empty, icon, setText } from '../kit/elements.ts';
import { createLongList } from '../kit/long-list.ts';
import { holds, searchable } from '../kit/searchable.ts';
import { createWatch } from '../kit/watch.ts';
import type { GiftCueDriver } from '../playback/gift-cue-driver.ts';
import type { Playlist } from '../playback/playlist.ts';
import type { Transport } from '../playback/transport.ts';
import { failedFiles, tellImport } from '../state/import-audio.ts';
import { assetRow } from './asset-row.ts';

/**
 * One array for every draw: the watch compares by identity, and a new empty one would count as a
 * change each time.
 */
const NO_ASSETS: readonly Asset[] = [];

export interface LibraryLinks {
  transport: Transport;
  driver: Pick<GiftCueDriver, 'manualFx'>;
  playlist: Playlist;
  openEditor(target: TrackEditorTarget): void;
  /** The category open on the pad board. */
  shownCategory(): string;
  /** Asks the main process for the library and shows it. */
  refresh(): Promise<void>;
}

/** Every audio file that this PC can play: to be heard, assigned and shared. */
export function createLibraryPage(desk: Desk, links: LibraryLinks): Area {
  const { studio, state, settings, toast, act, saveRoom } = desk;
  const panel = byId('library-panel');
  const list = byId('library-list');
  const search = byId('library-search', HTMLInputElement);
  const source = byId('library-source', HTMLSelectElement);
  const kind = byId('import-kind', HTMLSelectElement);
  const count = byId('asset-count');
  const isOtherChoice = createWatch();
  const show = createLongList(list, (asset: Asset) => ({ key: asset.id, from: [asset], make: () => assetRow(asset) }));

  const chooseAgain = () => {
    // First to the top: the long list goes back to its first 100 rows only when it is drawn at
    // scroll position 0.
    list.scrollTop = 0;
    draw();
  };
  search.addEventListener('input', chooseAgain);
  source.addEventListener('change', chooseAgain);
  const addButton = byId('add-assets');
  addButton.addEventListener('click', () => busyWhile(addButton, () => act(importAssets)));

  // The keys are the `data-action` names that `assetRow` gives its buttons.
  const doings: Record<string, (asset: Asset, button: HTMLElement) => unknown> = {
    play: (asset) => (asset.category === 'music' ? links.playlist.play(asset.id) : playEffect(asset.id)),
    'add-music': async ({ id }) => {
      // The set keeps an id once, at its first place: adding "a" to ["a", "b"] leaves the list as
      // it was.
      await saveRoom(({ playlist }) => ({ playlist: [...new Set([...playlist, id])] }));
      toast(tr('Đã thêm nhạc vào phòng.'));
    },
    'add-pad': ({ id }) =>
      links.openEditor({
        kind: 'pad',
        assetId: id,
        categoryId: links.shownCategory(),
        roomId: state.requireRoom().id,
      }),
    share: ({ id }, button) =>
      busyWhile(button, async () => {
        await studio.shareAsset(id);
        await links.refresh();
        // Only the first text goes through `tr`: `toast` translates the message of an error
        // itself.
        if (state.config?.mode !== 'local') toast(tr('Đã đưa tệp vào thư viện chung.'));
        else toast('Tệp chỉ có trên PC này. Muốn chia sẻ, hãy kết nối máy chủ công ty trước, rồi nhập tệp ở đó.', true);
      }),
  };
  list.addEventListener('click', ({ target }) => {
    // The press may land on the icon inside a button, so the button is looked for upwards, and its
    // row from there.
    const button = target instanceof Element ? target.closest<HTMLElement>('[data-action]') : null;
    const asset = state.asset(button?.closest<HTMLElement>('[data-id]')?.dataset.id);
    if (button && asset) void act(() => doings[button.dataset.action ?? '']?.(asset, button));
  });

  function playEffect(assetId: string): Promise<boolean> {
    const options = { volume: 1 };
    links.transport.chooseEffect({ assetId, options });
    return links.driver.manualFx(undefined, assetId, {
      ...options,
      exclusive: settings.effectsPlayback === 'single',
    });
  }

  async function importAssets(): Promise<void> {
    const category = kind.value === 'music' ? 'music' : 'effect';
    const imported = await desk.importAudio(category);
    const { length } = imported.assets;
    if (length > 0) tellImport(desk, imported, tr('Đã lưu {0} tệp trên PC.{1}', [length, failedFiles(imported)]));
  }

  function draw(): void {
    const assets = state.roomLocked() ? NO_ASSETS : state.data.assets;
    setText(count, String(assets.length));
    // What nobody sees is drawn when the page is brought up; what a locked room hides is gone at once.
    if (panel.hidden && assets.length > 0) return;
    const text = searchable(search.value);
    // Asked only after the check for a hidden panel: the watch remembers what it is asked, and a
    // choice noted but not drawn would be skipped when the panel opens. The assets are compared by
    // identity, so a changed library must come as a new array.
    if (!isOtherChoice(assets, text, source.value)) return;
    // A file without `local` counts as shared. With the source "local" only files whose `local` is
    // true pass, with any other but "all" only the rest.
    const found = assets.filter(
      ({ name, local = false }) =>
        holds(name, text) && (source.value === 'all' || local === (source.value === 'local')),
    );
    show(found);
    if (found.length > 0) return;
    const place = el('li');
    place.append(empty(tr(text ? 'Không tìm thấy âm thanh.' : 'Chưa có âm thanh trong mục này.'), icon('sound')));
    list.append(place);
  }

  return { draw, onPanel: draw };
}

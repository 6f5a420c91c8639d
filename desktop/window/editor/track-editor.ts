import { errorMessage } from '../../../common/error-message.ts';
import { byId } from '../../../common/page/by-id.ts';
import { errorText, tr } from '../../../common/texts/i18n.ts';
import type { AudioInfo, AudioStatus } from '../../audio/audio-engine.ts';
import type { Area, Desk } from '../desk.ts';
import { moveAlongTabs, setSelected } from '../kit/controls.ts';
import { showModal } from '../kit/dialog.ts';
import { setHidden, setIcon, setText } from '../kit/elements.ts';
import { createWatch } from '../kit/watch.ts';
import { DEFAULT_COLOR, hexColor } from '../model/pad-colors.ts';
import { assetLabel } from '../model/pad-layout.ts';
import { musicState } from '../playback/music-state.ts';
import type { DraftPreview } from './draft-preview.ts';
import { PLAIN_PLAYBACK, readTrack } from './edited-track.ts';
import { PlaybackFields } from './playback-fields.ts';
import { ShortcutField } from './shortcut-field.ts';
import type { TrackEditorTarget } from './target.ts';
import { placeMark, readDraft, type TrackDraft, type Trim } from './track-draft.ts';
import type { TrackStore } from './track-store.ts';
import { Waveform } from './waveform.ts';

/** More than the screen has columns for: the outline stays sharp when it is enlarged. */
const PEAKS = 1024;

const PREVIEW_TEXTS = { playing: 'Đang nghe thử', loading: 'Đang đọc âm', paused: 'Paused', stopped: 'Đã dừng' };

/**
 * The one dialog for how a sound plays: a pad, a track of the playlist or a Dancer's. It works on a draft, which can be
 * heard before it is saved; the audio file itself never changes.
 */
export class TrackEditor implements Area {
  readonly #desk: Desk;
  readonly #store: TrackStore;
  readonly #preview: DraftPreview;

  readonly #dialog = byId('track-editor', HTMLDialogElement);
  readonly #tabs = [...byId('editor-tabs').querySelectorAll<HTMLElement>('.st-tab')];
  readonly #pages = [...this.#dialog.querySelectorAll<HTMLElement>('[role="tabpanel"]')];
  readonly #file = byId('track-file', HTMLSelectElement);
  readonly #import = byId('track-import', HTMLButtonElement);
  readonly #label = byId('track-label', HTMLInputElement);
  readonly #color = byId('track-color', HTMLInputElement);
  readonly #inherits = byId('inherit-color', HTMLInputElement);
  readonly #category = byId('track-category', HTMLSelectElement);
  readonly #previewButton = byId('preview', HTMLButtonElement);
  readonly #pauseButton = byId('preview-pause', HTMLButtonElement);
  readonly #beat = byId('preview-beat');
  readonly #afterDrag = byId('preview-after-drag', HTMLInputElement);
  readonly #removeButton = byId('track-remove', HTMLButtonElement);
  readonly #saveButton = byId('track-save', HTMLButtonElement);
  readonly #shortcut = new ShortcutField();
  readonly #playback = new PlaybackFields();
  readonly #waveform: Waveform;
  readonly #isOtherLibrary = createWatch();

  #target: TrackEditorTarget | undefined;
  #info: AudioInfo | undefined;
  #openedWith: Trim = { start: 0, end: null };
  /** Raised by whatever makes a file that is still being read or imported pointless. */
  #generation = 0;
  #saving = false;
  #importing = false;

  constructor(desk: Desk, { store, preview }: { store: TrackStore; preview: DraftPreview }) {
    this.#desk = desk;
    this.#store = store;
    this.#preview = preview;
    this.#waveform = new Waveform({
      onMove: (mark, sec) => {
        if (this.#info) this.#playback.trim = placeMark(mark, sec, this.#playback.trim, this.#info.duration);
        this.#update();
      },
      onDrop: () => {
        if (this.#afterDrag.checked) void this.#play();
      },
    });
    this.#listen();
  }

  /** Opens on a track. Nothing happens while a save runs, or when there is no audio file at all. */
  open(target: TrackEditorTarget): void {
    const room = this.#desk.state.room();
    const { assets } = this.#desk.state.data;
    if (this.#saving || !room) return;
    this.#preview.stop();
    const track = readTrack(room, target);
    const { owner } = track;
    const assetId = track.assetId ?? target.assetId ?? assets[0]?.id;
    if (!assetId) return;
    this.#target = { ...target };

    this.#listFiles(assetId);
    this.#category.replaceChildren(...room.categories.map(({ id, name }) => new Option(name, id)));
    const wanted = track.categoryId ?? target.categoryId;
    if (room.categories.some(({ id }) => id === wanted)) this.#category.value = wanted ?? '';
    byId('track-category-row').hidden = target.kind !== 'pad';
    this.#label.value = track.label || this.#fileLabel();
    this.#color.value = hexColor(track.color ?? owner?.color);
    byId('inherit-color-row').hidden = target.kind !== 'dancer';
    this.#inherits.checked = target.kind === 'dancer' && !track.color;
    this.#shortcut.show(track.shortcut ?? '', target.kind === 'dancer');
    const titles = { music: tr('Chỉnh bài nhạc nền'), pad: tr('Chỉnh ô âm thanh') };
    const title = target.kind === 'dancer' ? tr('Chỉnh bài · {0}', [owner?.name ?? '']) : titles[target.kind];
    setText(byId('editor-title'), title);
    this.#removeButton.hidden = target.kind === 'pad' && !target.id;
    this.#removeButton.textContent = tr(target.kind === 'music' ? 'Gỡ khỏi danh sách' : 'Gỡ ô');

    this.#info = undefined;
    this.#showPlayback(track.playback);
    this.#afterDrag.checked = true;
    setText(byId('preview-state'), '');
    this.#enlarge(false);
    this.#showPage(target.page ?? 'basic');
    if (!this.#dialog.open) showModal(this.#dialog);
    void this.#readFile();
  }

  leave(): void {
    this.#dialog.close();
  }

  /** Shows how the preview goes. */
  follow(status: AudioStatus): void {
    if (!this.#dialog.open || !this.#preview.active) return;
    const isMusic = this.#target?.kind === 'music';
    const sound = isMusic ? musicState(status) : status.effectState;
    const state = this.#preview.replaced ? 'stopped' : sound;
    const position = isMusic ? status.currentTime : status.effectCurrentTime;
    setText(byId('preview-state'), tr(PREVIEW_TEXTS[state]));
    this.#showPause(state);
    setHidden(this.#beat, state !== 'playing');
    const isHeard = state === 'playing' || state === 'paused';
    this.#waveform.playAt(isHeard ? this.#playback.trim.start + position : undefined);
  }

  #listen(): void {
    const { act } = this.#desk;
    for (const tab of this.#tabs) tab.addEventListener('click', () => this.#showPage(tab.dataset.page));
    byId('editor-tabs').addEventListener('keydown', moveAlongTabs);
    this.#dialog.addEventListener('input', () => this.#update());
    this.#file.addEventListener('change', () => this.#takeFile());
    this.#import.addEventListener('click', () => act(() => this.#importFile()));
    byId('track-reset').addEventListener('click', () => this.#reset());
    byId('trim-clear').addEventListener('click', () => {
      this.#preview.stop();
      this.#playback.trim = { start: 0, end: null };
      this.#update();
    });
    byId('wave-size').addEventListener('click', () => this.#enlarge(!this.#dialog.classList.contains('wide')));
    this.#previewButton.addEventListener('click', () => this.#play());
    this.#pauseButton.addEventListener('click', () => act(() => this.#preview.togglePause()));

    byId('track-form').addEventListener('submit', (event) => {
      event.preventDefault();
      void this.#save();
    });
    this.#removeButton.addEventListener('click', () => this.#remove());
    for (const id of ['editor-close', 'editor-cancel']) {
      byId(id).addEventListener('click', () => {
        if (!this.#saving) this.#dialog.close();
      });
    }
    this.#dialog.addEventListener('close', () => {
      // Opened again for another track before this event came.
      if (this.#dialog.open) return;
      this.#generation++;
      this.#preview.stop();
      this.#target = undefined;
      this.#info = undefined;
    });
  }

  #showPage(name: string | undefined): void {
    for (const tab of this.#tabs) {
      const isShown = tab.dataset.page === name;
      setSelected(tab, isShown);
      // The dialog opens there.
      tab.autofocus = isShown;
    }
    for (const page of this.#pages) page.hidden = page.dataset.page !== name;
  }

  #enlarge(large: boolean): void {
    this.#dialog.classList.toggle('wide', large);
    setText(byId('wave-size'), tr(large ? 'Thu gọn dạng sóng' : 'Phóng to dạng sóng'));
  }

  #listFiles(assetId: string): void {
    const { assets } = this.#desk.state.data;
    if (this.#isOtherLibrary(assets)) this.#file.replaceChildren(...assets.map(({ id, name }) => new Option(name, id)));
    this.#file.value = assetId;
  }

  #fileLabel(): string {
    return assetLabel(this.#desk.state.asset(this.#file.value) ?? { id: '', name: '' });
  }

  #showPlayback(playback: Parameters<PlaybackFields['show']>[0]): void {
    this.#playback.show(playback);
    this.#openedWith = this.#playback.trim;
    this.#update();
  }

  /** Another file starts afresh: what was set belonged to the one before. */
  #takeFile(): void {
    this.#preview.stop();
    this.#label.value = this.#fileLabel();
    this.#showPlayback(PLAIN_PLAYBACK);
    void this.#readFile();
  }

  #reset(): void {
    this.#preview.stop();
    this.#label.value = this.#fileLabel();
    this.#color.value = DEFAULT_COLOR;
    this.#shortcut.show('');
    this.#showPlayback(PLAIN_PLAYBACK);
  }

  async #readFile(): Promise<void> {
    const generation = ++this.#generation;
    const isCurrent = () => generation === this.#generation;
    setText(byId('editor-file'), this.#desk.state.asset(this.#file.value)?.name ?? '');
    this.#showInfo(undefined, tr('Đang đọc thời lượng và dạng sóng từ tệp trên PC…'));
    try {
      const info = await this.#desk.engine.getAudioInfo(this.#file.value, { bins: PEAKS });
      if (isCurrent()) {
        this.#showInfo(info, tr('Kéo hai mốc hoặc nhập thời gian để chọn đoạn. Tệp gốc được giữ nguyên.'));
      }
    } catch (error) {
      if (!isCurrent()) return;
      this.#showInfo(undefined, tr('Chưa đọc được âm thanh: {0}', [errorText(errorMessage(error))]));
      setText(byId('file-duration'), tr('Chưa đọc được'));
    }
  }

  #showInfo(info: AudioInfo | undefined, status: string): void {
    this.#info = info;
    this.#playback.durationSec = info?.duration;
    this.#waveform.show(info);
    setText(byId('editor-status'), status);
    setText(byId('file-duration'), info ? seconds(info.duration) : tr('Đang đọc…'));
    this.#update();
  }

  async #importFile(): Promise<void> {
    if (this.#saving || this.#importing) return;
    const generation = this.#generation;
    this.#importing = true;
    this.#update();
    try {
      const category = this.#target?.kind === 'music' ? 'music' : 'effect';
      const [imported] = (await this.#desk.importAudio(category)).assets;
      if (generation !== this.#generation || !imported) return;
      this.#listFiles(imported.id);
      this.#takeFile();
    } finally {
      this.#importing = false;
      this.#update();
    }
  }

  /** Puts every control in the state that the draft and the work under way ask for. */
  #update(): void {
    this.#playback.update();
    const { trim } = this.#playback;
    const end = trim.end ?? this.#info?.duration ?? Number.NaN;
    setText(byId('clip-duration'), Number.isNaN(end) ? '—' : seconds(Math.max(0, end - trim.start)));
    this.#waveform.mark(trim);
    this.#color.disabled = this.#inherits.checked;
    this.#previewButton.disabled = !this.#info || this.#importing || this.#saving;
    this.#saveButton.disabled = this.#import.disabled = this.#saving || this.#importing;
    this.#import.ariaBusy = this.#importing ? 'true' : null;
    if (!this.#preview.active) {
      this.#showPause('stopped');
      this.#waveform.playAt(undefined);
      setHidden(this.#beat, true);
    }
  }

  #showPause(state: keyof typeof PREVIEW_TEXTS): void {
    const isPaused = state === 'paused';
    this.#pauseButton.disabled = state === 'stopped';
    setText(byId('preview-pause-text'), tr(isPaused ? 'Tiếp tục' : 'Tạm dừng'));
    setIcon(this.#pauseButton, isPaused ? 'play' : 'pause');
  }

  #read(): TrackDraft {
    const entries = {
      inheritColor: this.#target?.kind === 'dancer' && this.#inherits.checked,
      assetId: this.#file.value,
      label: this.#label.value.trim(),
      color: this.#color.value,
      categoryId: this.#category.value,
      shortcut: this.#shortcut.value,
      ...this.#playback.read(),
    };
    return readDraft(entries, this.#openedWith, this.#info?.duration);
  }

  async #play(): Promise<void> {
    const target = this.#target;
    if (!target || !this.#info || this.#saving) return;
    await this.#desk.act(() => this.#preview.play(target.kind, this.#read()));
    this.#update();
  }

  #save(): Promise<void> {
    return this.#finish(async (target) => {
      const draft = this.#read();
      if (!draft.label) throw new Error('Nhập tên hiển thị.');
      await this.#store.save(target, draft);
      this.#desk.toast(tr('Đã lưu cài đặt bài trên PC.'));
    });
  }

  #remove(): Promise<void> {
    return this.#finish((target) => this.#store.remove(target));
  }

  /** Closes when the work has ended well. Until then nothing else can close or change the editor. */
  async #finish(work: (target: TrackEditorTarget) => Promise<void>): Promise<void> {
    const target = this.#target;
    if (!target || this.#saving || this.#importing) return;
    this.#saving = true;
    this.#dialog.closedBy = 'none';
    this.#update();
    await this.#desk.act(async () => {
      await work({ ...target });
      this.#dialog.close();
    });
    this.#saving = false;
    this.#dialog.closedBy = 'closerequest';
    this.#update();
  }
}

function seconds(sec: number): string {
  return tr('{0} giây', [sec.toFixed(1)]);
}

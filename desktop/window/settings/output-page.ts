/*
 * Offers the output devices as cards, with one more card for no output, and shows how the engine
 * is doing. The hidden-or-shown list `devices` is the source of the cards: once `refreshDevices`
 * changes its options, an observer draws them again. A choice from a card or from the list goes
 * through `choose`, which asks the engine first and changes the settings after. `follow` takes
 * each status and renews the figures, but only while they are on show.
 */
import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { AudioStatus } from '../../audio/audio-engine.ts';
import type { Desk } from '../desk.ts';
import { setChosen } from '../kit/controls.ts';
import { drawList } from '../kit/draw-list.ts';
import { btn, el, icon, setIcon, setText } from '../kit/elements.ts';
import { createWatch } from '../kit/watch.ts';
import { LATENCIES } from '../state/device-settings.ts';
import { outputFigures } from './output-figures.ts';
import type { SettingsPage } from './settings-page.ts';

/** Stands among the output devices for none. */
const OFF = '__off';

const MUTED_TEXT = 'Đầu ra đang tắt. Nhạc và hiệu ứng vẫn giữ trạng thái phát.';

/** Where the sound goes, and how it gets there. The list of devices is filled by `refreshDevices`. */
export function createOutputPage(
  { engine, settings, saveSettings, toast, act }: Desk,
  refreshDevices: () => Promise<void>,
): SettingsPage {
  const cards = byId('output-cards');
  const status = byId('output-status');
  const devices = byId('output-device', HTMLSelectElement);
  const latency = byId('audio-latency', HTMLSelectElement);
  const latencyNote = byId('latency-note');
  const outputButton = byId('output-button');
  const figures = byId('output-figures');
  const meter = byId('peak-meter');
  const isOtherMute = createWatch();
  // The number of the latest choice, by which an older one that still waits for the engine can
  // tell that it has been overtaken.
  let lastChoice = 0;
  let refreshing: Promise<void> | undefined;

  function draw(): void {
    const choices = [
      { id: OFF, label: tr('Tắt đầu ra'), mark: 'close' },
      ...Array.from(devices.options, ({ value, text }) => ({ id: value, label: text, mark: 'sound' })),
    ];
    const chosen = settings.outputMuted ? OFF : settings.outputDevice;
    // `from` holds the two values that a card's look depends on besides its key: the label and
    // whether it is chosen.
    drawList(
      cards,
      choices.map(({ id, label, mark }) => ({
        key: id,
        from: [label, id === chosen],
        make: () => {
          const card = btn('', 'output-card', () => act(() => choose(id)));
          card.append(icon(mark), el('span', '', id === chosen ? label + tr(' · Đang chọn') : label));
          card.title = label;
          setChosen(card, id === chosen);
          return card;
        },
      })),
    );
    setText(
      status,
      tr(
        settings.outputMuted
          ? MUTED_TEXT
          : 'Âm lượng Windows và nút âm lượng tổng của app cùng tác động đến tiếng phát.',
      ),
    );
    latency.value = String(settings.audioLatency);
    drawLatencyNote();
  }

  function drawLatencyNote(): void {
    const { latencyHint } = engine.status.outputDiagnostics;
    // Only a numeric hint can be compared with the saved latency. When they differ, the note names
    // both in milliseconds; a hint of 0.08 reads as 80.
    const isWaiting = typeof latencyHint === 'number' && latencyHint !== settings.audioLatency;
    const text = isWaiting
      ? tr('Đã lưu {0} ms. Mở lại app để áp dụng; hiện đang yêu cầu {1} ms.', [
          Math.round(settings.audioLatency * 1000),
          Math.round(latencyHint * 1000),
        ])
      : tr('Thay đổi sẽ áp dụng khi mở lại app.');
    setText(latencyNote, text);
  }

  async function choose(id: string): Promise<void> {
    // Turning the output off counts as a choice too, so a device switch that answers later can't
    // turn it on again.
    lastChoice += 1;
    const choice = lastChoice;
    if (id !== OFF) {
      const isSwitched = await engine.setOutputDevice(id);
      if (choice !== lastChoice) return;
      // A refused device is told by the engine; the list goes back to the one that plays.
      if (isSwitched) settings.outputDevice = id;
      // Puts the list in step with the settings: after a card was pressed it moves to the new
      // device, after a refusal it returns to the former one.
      devices.value = settings.outputDevice;
      // A refused device also leaves the mute as it was.
      if (!isSwitched) return;
    }
    // Choosing a device always ends the mute. Choosing none leaves `outputDevice` alone, so the
    // device is remembered.
    settings.outputMuted = id === OFF;
    saveSettings();
    engine.setOutputMuted(settings.outputMuted);
    draw();
  }

  /** Reads the devices again; who asks meanwhile waits for the same answer. */
  function refresh(): Promise<void> {
    // Cleared after a failure as well, so the next press reads the devices anew instead of getting
    // the old error.
    refreshing ??= refreshDevices().finally(() => {
      refreshing = undefined;
    });
    return refreshing;
  }

  function follow({ outputDiagnostics, outputMuted }: AudioStatus): void {
    // Stands before the check for a hidden page, because the class, the icon and the title belong
    // to the whole window.
    if (isOtherMute(outputMuted)) {
      document.body.classList.toggle('output-muted', outputMuted);
      setIcon(outputButton, outputMuted ? 'muted' : 'output');
      outputButton.title = tr(outputMuted ? MUTED_TEXT : 'Đầu ra');
    }
    // Not `checkVisibility`: ten times a second it would lay out the whole window at once.
    if (figures.closest('[hidden]')) return;
    const { texts, meterDb, meterFill, isNearLimit } = outputFigures(outputDiagnostics, outputMuted);
    // Each place names its figure in `data-figure`; a name without a text is left empty.
    for (const place of figures.querySelectorAll<HTMLElement>('[data-figure]')) {
      setText(place, tr(texts[place.dataset.figure ?? ''] ?? ''));
    }
    figures.dataset.protection = outputDiagnostics.protection;
    meter.classList.toggle('near-limit', isNearLimit);
    meter.style.setProperty('--lit', String(meterFill));
    meter.ariaValueNow = String(meterDb);
    // Compared with the untranslated text, so the dash is found in every language.
    meter.ariaValueText = texts.peak === '—' ? tr('Chưa có dữ liệu') : (texts.peak ?? '');
  }

  // Sees options being added or removed, not a change of the chosen value. `draw` only reads the
  // options, so it doesn't set off the observer again.
  new MutationObserver(draw).observe(devices, { childList: true });
  devices.addEventListener('change', () => act(() => choose(devices.value)));
  for (const id of ['output-refresh', 'devices-refresh']) byId(id).addEventListener('click', () => act(refresh));
  byId('output-test').addEventListener('click', () => {
    if (settings.outputMuted) toast(tr('Đang tắt đầu ra. Chọn một thiết bị trước khi thử âm.'));
    else void engine.playTestTone();
  });
  latency.addEventListener('change', () => {
    // Compared as strings, the form in which `draw` writes the value. An unknown entry keeps the
    // saved latency.
    settings.audioLatency = LATENCIES.find((seconds) => String(seconds) === latency.value) ?? settings.audioLatency;
    saveSettings();
    // The engine isn't told; the note explains that the new latency waits for a restart.
    drawLatencyNote();
  });

  return {
    draw,
    follow,
    // The mute is kept in the settings, so the engine has to hear of it at the start.
    start: () => engine.setOutputMuted(settings.outputMuted),
    open: () => {
      // The figures were skipped while the page was hidden; this fills them without waiting for
      // the next status.
      follow(engine.status);
      return refresh();
    },
  };
}

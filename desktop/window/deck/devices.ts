import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area, Desk } from '../desk.ts';

/** The microphones and outputs of this PC, and the way of the sound to the one that the MC has chosen. */
export function createDevices({ engine, settings, toast, act }: Desk): Area & {
  /** Lists the devices anew. */
  refresh(): Promise<void>;
} {
  const microphones = byId('mic-device', HTMLSelectElement);
  const outputs = byId('output-device', HTMLSelectElement);
  /** The MC knows that the chosen output is missing. */
  let isMissing = false;

  async function refresh(): Promise<void> {
    const devices = await navigator.mediaDevices.enumerateDevices();
    fill(microphones, devicesOf(devices, 'audioinput', tr('Micro')), settings.micDevice);
    fill(outputs, devicesOf(devices, 'audiooutput', tr('Đầu ra')), settings.outputDevice);
  }

  /** A chosen output that is unplugged must not leave the room silent; it is taken again as soon as it is back. */
  async function route(): Promise<void> {
    await refresh();
    const { outputDevice } = settings;
    const isThere = Array.from(outputs.options).some(({ value }) => value === outputDevice);
    const wanted = isThere ? outputDevice : '';
    const { sinkId, contextState } = engine.status.outputDiagnostics;
    if ((sinkId ?? '') !== wanted) await engine.setOutputDevice(wanted);
    // The only output was gone for a moment. Null: nothing has been played yet.
    else if (contextState !== null && contextState !== 'running') await engine.unlock();
    if (!isThere && !isMissing)
      toast(tr('Không thấy đầu ra đã chọn. Âm thanh phát qua thiết bị mặc định của hệ thống.'));
    isMissing = !isThere;
  }

  return {
    refresh,
    start: async () => {
      navigator.mediaDevices.addEventListener('devicechange', () => act(route));
      await route();
    },
  };
}

function devicesOf(devices: readonly MediaDeviceInfo[], kind: MediaDeviceKind, name: string): HTMLOptionElement[] {
  return devices
    .filter((device) => device.kind === kind && !['', 'default', 'communications'].includes(device.deviceId))
    .map(({ deviceId, label }, index) => new Option(label || `${name} ${index + 1}`, deviceId));
}

/** Keeps what is chosen while it is still there. */
function fill(list: HTMLSelectElement, devices: readonly HTMLOptionElement[], stored: string): void {
  const chosen = list.value || stored;
  list.replaceChildren(new Option(tr('Mặc định hệ thống'), ''), ...devices);
  list.value = devices.some(({ value }) => value === chosen) ? chosen : '';
}

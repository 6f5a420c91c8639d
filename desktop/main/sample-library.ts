import { randomUUID } from 'node:crypto';
import type { Asset, AssetCategory, LibrarySnapshot } from '../../common/room/library.ts';
import type { Pad } from '../../common/room/room.ts';
import type { ServerClient } from './connection/server-client.ts';

const PADS = [
  { label: 'Mở màn · mẫu', notes: [523, 659, 784], seconds: 1.2, color: '#3dd6c6' },
  { label: 'Chuyển cảnh · mẫu', notes: [784, 659, 523], seconds: 0.9, color: '#729aff' },
  { label: 'Thông báo · mẫu', notes: [880, 880], seconds: 0.6, color: '#ffcc71' },
  { label: 'Kết thúc · mẫu', notes: [659, 523, 392], seconds: 1.1, color: '#f28fb8' },
];
const MELODY = { name: 'Giai điệu thử âm.wav', notes: [261.63, 329.63, 392, 329.63, 293.66, 349.23, 440, 349.23] };

/** Fills the first room of a library that is still empty, so that everything can be tried at once. */
export async function seed(server: ServerClient): Promise<void> {
  const { rooms, assets } = await server.request<LibrarySnapshot>('GET', '/api/state');
  const room = rooms[0];
  if (!room || room.access.protected || assets.length > 0 || room.pads.length > 0) return;

  const upload = (name: string, category: AssetCategory, sound: Uint8Array) => {
    const route = `/api/assets?name=${encodeURIComponent(name)}&category=${category}`;
    return server.request<Asset>('POST', route, sound, { headers: { 'Content-Type': 'audio/wav' } });
  };
  const pads: Pick<Pad, 'id' | 'label' | 'assetId' | 'shortcut' | 'color' | 'volume'>[] = [];
  for (const { label, notes, seconds, color } of PADS) {
    const { id: assetId } = await upload(`${label}.wav`, 'effect', makeTone(notes, seconds));
    const shortcut = `CommandOrControl+Alt+${pads.length + 1}`;
    pads.push({ id: randomUUID(), label, assetId, shortcut, color, volume: 1 });
  }
  const melody = await upload(MELODY.name, 'music', makeTone(MELODY.notes, 8, 0.08));
  await server.request('PATCH', `/api/rooms/${room.id}`, { version: room.version, pads, playlist: [melody.id] });
}

const SAMPLE_RATE = 22_050;
const HEADER_BYTES = 44;

/**
 * A WAV file that plays notes, given by their frequencies in Hz, one after the other for equal shares of `seconds`.
 * `gain` is the peak level, 1 being full scale.
 */
export function makeTone(notes: readonly number[], seconds: number, gain = 0.18): Uint8Array {
  const sampleCount = Math.floor(SAMPLE_RATE * seconds);
  const wav = Buffer.alloc(HEADER_BYTES + sampleCount * 2);
  wav.write('RIFF', 0);
  wav.writeUInt32LE(wav.length - 8, 4);
  wav.write('WAVEfmt ', 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20); // PCM
  wav.writeUInt16LE(1, 22); // one channel
  wav.writeUInt32LE(SAMPLE_RATE, 24);
  wav.writeUInt32LE(SAMPLE_RATE * 2, 28);
  wav.writeUInt16LE(2, 32);
  wav.writeUInt16LE(16, 34);
  wav.write('data', 36);
  wav.writeUInt32LE(sampleCount * 2, 40);

  for (let index = 0; index < sampleCount; index++) {
    const time = index / SAMPLE_RATE;
    const place = (time / seconds) * notes.length;
    const note = notes[Math.min(Math.floor(place), notes.length - 1)] ?? 0;
    const share = place % 1;
    // Each note rises and falls to silence, or the seams between notes would click.
    const envelope = Math.min(1, share * 25) * Math.min(1, (1 - share) * 8);
    const sample = Math.sin(2 * Math.PI * note * time) * envelope * gain * 32_767;
    wav.writeInt16LE(Math.round(sample), HEADER_BYTES + index * 2);
  }
  return wav;
}

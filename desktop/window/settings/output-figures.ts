/*
 * Turns the engine's raw diagnostics into texts and meter values, without touching the page.
 * Unknown measurements become a dash in the texts, and an unknown peak puts the meter at its
 * floor. The texts are left untranslated for the caller.
 */
import type { OutputDiagnostics } from '../../audio/audio-engine.ts';

/** The lowest level that the meter shows. */
const FLOOR_DB = -60;
const NEAR_LIMIT_DB = -1;

const CONTEXT_STATES: Readonly<Record<string, string>> = {
  running: 'Đang hoạt động',
  suspended: 'Tạm ngưng',
  interrupted: 'Bị gián đoạn',
  closed: 'Đã đóng',
};

const PROTECTION_STATES = { ready: 'Đang bảo vệ', loading: 'Đang chuẩn bị', error: 'Lỗi bộ bảo vệ' };

const hertz = new Intl.NumberFormat('vi');

export interface OutputFigures {
  /** As they are read, untranslated. "—" stands for what isn't known. */
  texts: Readonly<Record<string, string>>;
  /** −60 to 0. */
  meterDb: number;
  /** How much of the meter is lit, from 0 to 1. */
  meterFill: number;
  /**
   * Judged before the level is capped at 0, so a peak above full scale counts too.
   */
  isNearLimit: boolean;
}

export function outputFigures(
  { sampleRate, baseLatency, outputLatency, contextState, protection, reductionDb, outputPeak }: OutputDiagnostics,
  muted: boolean,
): OutputFigures {
  // A muted output counts as silence, whatever peak the engine reports.
  const peak = muted ? 0 : outputPeak;
  // A peak of 1 is 0 dB. Zero is a known value and gives −Infinity, which the next line raises to
  // the floor.
  const peakDb = isKnown(peak) ? 20 * Math.log10(peak) : FLOOR_DB;
  const meterDb = Math.min(0, Math.max(FLOOR_DB, peakDb));
  // The fill is linear in decibels: at −30 dB it is 1 − 30 / 60, or 0.5.
  return {
    texts: {
      sampleRate: isKnown(sampleRate) && sampleRate > 0 ? `${hertz.format(sampleRate)} Hz` : '—',
      baseLatency: milliseconds(baseLatency),
      outputLatency: milliseconds(outputLatency),
      contextState: CONTEXT_STATES[contextState ?? ''] ?? '—',
      protection: protection === 'loading' && !contextState ? 'Chưa khởi động âm thanh' : PROTECTION_STATES[protection],
      reduction: isKnown(reductionDb) ? `${reductionDb.toFixed(1)} dB` : '—',
      peakLabel: muted ? 'Đỉnh tín hiệu · Đã tắt đầu ra' : 'Đỉnh tín hiệu sau bảo vệ',
      peak: isKnown(peak) ? `${peak > 0 ? peakDb.toFixed(1) : '−∞'} dBFS` : '—',
    },
    meterDb,
    meterFill: 1 - meterDb / FLOOR_DB,
    isNearLimit: peakDb >= NEAR_LIMIT_DB,
  };
}

/**
 * Zero passes; null, NaN, infinite and negative values don't.
 */
function isKnown(value: number | null): value is number {
  return value !== null && Number.isFinite(value) && value >= 0;
}

function milliseconds(seconds: number | null): string {
  return isKnown(seconds) ? `${(seconds * 1000).toFixed(1)} ms` : '—';
}

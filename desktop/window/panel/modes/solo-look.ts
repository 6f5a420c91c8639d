/*
 * Works out what the MC is told about the picture pack for the Solo widget: which packs can be
 * picked, which source sizes to set, and whether LIVE Studio shows the pack or the plain CSS look.
 * The chosen settings come in apart from the snapshot because the choice may not be saved yet. One
 * question, whether the pack is relayed, steers both the LIVE Studio size and the wording of the
 * notes. The functions read their arguments and change nothing.
 */
import type { SoloSettings } from '../../../../common/live/game-settings.ts';
import type { LiveSnapshot, WidgetLinks } from '../../../../common/live/live.ts';
import type { SkinPackSummary } from '../../../../common/live/packs/views.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { packLabel, packName, sizeText, usablePacks } from '../packs/packs.ts';
import { refusedPictures } from '../parts/relay-standing.ts';

/**
 * Just the parts of the snapshot that are read here, so a caller or a test needs no full one.
 */
type Known = Pick<LiveSnapshot, 'skins' | 'relaySolo'> &
  Pick<WidgetLinks, 'publicOverlayUrl' | 'widgetSync'> & { config: { solo: Pick<SoloSettings, 'skin'> } };

/** What the MC must know of the look she has chosen for the Solo widget, saved or not. */
interface SoloLook {
  /** The sizes of its source in OBS and in LIVE Studio. */
  size: string;
  /**
   * Falls back to the plain size when LIVE Studio doesn't draw the pack, even though `size` is
   * still the pack's.
   */
  pubSize: string;
  /** The pack holds reference pictures, as its first note says. */
  isSample: boolean;
  notes: string[];
  /** For the card of links. */
  linkNote?: string;
}

const PLAIN_SIZE = '420 × 340';

/** The plain look, the usable packs, and the saved one even when it is of no use. */
export function packChoices(snapshot: Known): [id: string, label: string][] {
  const saved = snapshot.config.solo.skin;
  const usable = usablePacks(snapshot, 'solo').map((pack): [string, string] => [pack.id, packLabel(pack)]);
  // A select without an option for its current value couldn't show what is saved, so the saved
  // pack is added when the usable ones lack it. Its label tells a broken pack, which is still
  // listed, from one that is gone.
  if (saved && !usable.some(([id]) => id === saved)) {
    const broken = snapshot.skins.find(({ id }) => id === saved);
    usable.push([saved, broken ? tr('(lỗi) {0}', [packName(broken)]) : tr('(đã xóa) {0}', [saved])]);
  }
  return [['', tr('Giao diện CSS (mặc định)')], ...usable];
}

export function soloLook(snapshot: Known, { skin, stages, submode }: SoloSettings): SoloLook {
  const pack = usablePacks(snapshot, 'solo').find(({ id }) => id === skin);
  // No usable pack means the plain look. The note appears if a skin was chosen, because choosing
  // no pack needs no explanation.
  if (!pack) {
    const notes = skin ? [tr('Bộ hình này không còn dùng được trên PC này; widget Solo đang hiện giao diện CSS.')] : [];
    return { size: PLAIN_SIZE, pubSize: PLAIN_SIZE, isSample: false, notes };
  }
  const size = sizeText(pack.suggest ?? pack.canvas);
  const notes = [whereShown(snapshot, pack)];
  // The free style has a look for "no level yet" too.
  const levels = stages.length + (submode === 'free' ? 1 : 0);
  // Three stages in the free style make 4 levels, so a pack with 3 tiers gets the note. A pack
  // that states no tiers gets none.
  if (pack.tiers !== undefined && pack.tiers < levels) {
    notes.push(tr('Bộ có {0} bậc, ít hơn số mức của phòng: các mức cao nhất dùng chung bậc cuối.', [pack.tiers]));
  }
  notes.push(tr('Cỡ nguồn gợi ý của bộ: {0}. Đổi cỡ nguồn OBS khi đổi bộ hình.', [size]));
  return {
    size,
    pubSize: isRelayed(snapshot, pack) ? size : PLAIN_SIZE,
    isSample: pack.reference > 0,
    notes,
    linkNote: linkNote(snapshot, pack, size),
  };
}

/** Whether LIVE Studio draws the pack. Of one that isn't saved yet only the server's refusal can be known. */
function isRelayed(snapshot: Known, { id, reference }: SkinPackSummary): boolean {
  if (reference > 0) return false;
  // For the saved pack the relay's own answer decides. For another one there is no such answer
  // yet, so it counts as relayed unless the server is known to refuse packs.
  return id === snapshot.config.solo.skin ? snapshot.relaySolo?.id === id : !refusesPacks(snapshot);
}

function refusesPacks({ widgetSync }: Known): boolean {
  // Refusal needs a sync that succeeded and reported that pictures or skins are not taken. A
  // missing or failed sync proves nothing and doesn't count.
  return widgetSync?.ok === true && !(widgetSync.pictures && widgetSync.skins);
}

/**
 * The causes are tried from the most definite to the least. A server that takes no packs must come
 * before the later checks, since such a pack isn't relayed either and would be blamed on its file
 * size. Without a public link the middle cases are skipped and the general text is used.
 */
function whereShown(snapshot: Known, pack: SkinPackSummary): string {
  if (pack.reference > 0) {
    return tr(
      'Ảnh tham khảo: chỉ hiện ở liên kết OBS trên PC này, kèm nhãn MẪU THỬ. LIVE Studio vẫn hiện giao diện CSS.',
    );
  }
  if (snapshot.publicOverlayUrl && refusesPacks(snapshot)) {
    return tr(
      'Bộ hình hiện ở liên kết OBS trên PC này. Máy chủ widget đang chạy bản chưa nhận ảnh bộ hình: liên kết LIVE Studio hiện giao diện CSS cho tới khi cập nhật máy chủ.',
    );
  }
  const refused = refusedPictures(snapshot);
  if (snapshot.publicOverlayUrl && !isRelayed(snapshot, pack) && refused) {
    return tr('Bộ hình hiện ở liên kết OBS trên PC này; liên kết LIVE Studio hiện giao diện CSS. {0}', [refused]);
  }
  if (snapshot.publicOverlayUrl && !isRelayed(snapshot, pack)) {
    return tr(
      'Bộ hình hiện ở liên kết OBS trên PC này. Bộ có ảnh quá 12 MB hoặc thiếu tệp nên không gửi lên máy chủ widget được: liên kết LIVE Studio vẫn hiện giao diện CSS.',
    );
  }
  return tr(
    'Bộ hình Drumel hiện ở liên kết OBS trên PC này, và ở liên kết LIVE Studio (qua máy chủ) khi mọi ảnh của bộ đã lên máy chủ widget. Lần đầu, nhất là với bộ nặng, có thể mất một lúc; trong lúc gửi, LIVE Studio hiện giao diện CSS.',
  );
}

function linkNote(snapshot: Known, pack: SkinPackSummary, size: string): string {
  // The third value, the plain size, appears in the last text alone.
  const values = [packName(pack), size, PLAIN_SIZE];
  if (snapshot.publicOverlayUrl && isRelayed(snapshot, pack)) {
    return tr(
      'Widget Solo dùng bộ hình {0}: đặt nguồn OBS và nguồn LIVE Studio {1}, đổi cỡ nguồn khi đổi bộ hình. LIVE Studio hiện bộ hình khi mọi ảnh của bộ đã lên máy chủ widget; trước đó là giao diện CSS.',
      values,
    );
  }
  // A reference pack is left to the last text even without a public link, so the MC still reads
  // that LIVE Studio keeps the plain look.
  if (!snapshot.publicOverlayUrl && pack.reference === 0) {
    return tr('Widget Solo dùng bộ hình {0}: đặt nguồn OBS {1}, đổi cỡ nguồn khi đổi bộ hình.', values);
  }
  return tr(
    'Widget Solo dùng bộ hình {0}: đặt nguồn OBS {1}, đổi cỡ nguồn khi đổi bộ hình. Liên kết LIVE Studio vẫn hiện giao diện CSS ({2}).',
    values,
  );
}

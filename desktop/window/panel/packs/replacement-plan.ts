import type { StudioLive } from '../../../../common/bridge.ts';
import type { ReplaceItem, ReplacementPlanRow } from '../../../../common/live/packs/actions.ts';
import type { Box, Size } from '../../../../common/live/packs/manifest.ts';
import type { SkinPackSummary } from '../../../../common/live/packs/views.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import type { AvatarHole } from './avatar-hole.ts';
import type { PictureSource } from './given-pictures.ts';
import { type InspectedPicture, NO_PATH, NOT_CHECKED, type Preparation, scaleCircle } from './preparation.ts';

/** So many rows have a preview. */
const SWAP_PREVIEW = 48;

/** What was seen in a new picture. */
interface Seen {
  thumb?: ImageBitmap | null;
  /** For a frame: the new hole, else the old avatar at the new size. */
  circle?: AvatarHole;
  /** For a plate: where its text will stand. */
  box?: Box;
  /** It could not be decoded here, and is replaced all the same. */
  unseen?: boolean;
}

export type SwapRow = Omit<ReplacementPlanRow, 'type' | 'bytes' | 'sha256'> & Seen;

/** What a replacement would do. It only proposes: the main process checks every file again. */
export interface ReplacementPlan {
  rows: SwapRow[];
  items: ReplaceItem[];
  /** How many reference pictures the pack will hold. */
  referenceAfter: number;
  needRights: boolean;
}

export async function planReplacement(
  live: Pick<StudioLive, 'skins'>,
  work: Preparation,
  sources: readonly PictureSource[],
  pack: SkinPackSummary,
): Promise<ReplacementPlan> {
  const pictures = await work.inspect(sources, (paths) => live.skins('replace-inspect', { id: pack.id, paths }));
  const rows = pictures.map((picture): SwapRow => picture.info ?? uncheckedRow(picture));
  const jobs = rows.flatMap((row, index) => {
    const { frame, plate } = usesOf(row, pack);
    const isShown = index < SWAP_PREVIEW;
    const size = row.error ? null : row.newSize;
    if (size && plate && !frame) row.box = scaleBox(plate.text, plate.size, size);
    return size && (isShown || frame) ? { row, size, frame, isShown, source: pictures[index]!.source } : [];
  });

  await work.each(
    jobs,
    (done, total) => tr('Đang xem ảnh {0}/{1}…', [done, total]),
    async ({ row, size, frame, isShown, source }) => {
      try {
        const { found, thumb } = await work.look(source, size, { hole: frame !== undefined, thumb: isShown });
        row.thumb = thumb;
        if (found?.hole) row.circle = found;
        else if (frame) row.circle = { hole: false, avatar: scaleCircle(frame.avatar, frame.size, size) };
      } catch {
        row.unseen = true;
      }
    },
  );

  const usable = rows.filter(isUsable);
  const brought = usable.filter(({ reference }) => reference).length;
  const gone = usable.filter(({ oldReference }) => oldReference).length;
  return {
    rows,
    items: usable.map(itemOf),
    referenceAfter: Math.max(0, pack.reference - gone + brought),
    needRights: brought < usable.length,
  };
}

export function isUsable({ error, target, same }: SwapRow): boolean {
  return !error && target !== null && !same;
}

/** What uses a file of a pack, as the MC reads it. */
export function roleText(role: string): string {
  const [kind, id, side] = role.split(':');
  switch (kind) {
    case 'layer':
      return tr('Lớp {0}', [id]);
    case 'frame':
      return tr('Khung {0}', [id]);
    case 'plate':
      return side === 'v' ? tr('Tấm chữ dọc {0}', [id]) : tr('Tấm chữ ngang {0}', [id]);
    default:
      return role;
  }
}

/** The first frame and the first plate that would get the row's picture. */
function usesOf(row: SwapRow, pack: SkinPackSummary) {
  const roles = isUsable(row) ? row.roles.map((role) => role.split(':')) : [];
  const [, frameId] = roles.find(([kind]) => kind === 'frame') ?? [];
  const [, ownerId, side] = roles.find(([kind]) => kind === 'plate') ?? [];
  const frameOf = (wanted: string | undefined) => pack.frames?.find(({ id }) => id === wanted);
  return { frame: frameOf(frameId), plate: frameOf(ownerId)?.plate?.[side === 'v' ? 'v' : 'h'] };
}

function itemOf({ path, target, circle }: SwapRow): ReplaceItem {
  // Without a hole the main process carries the old avatar over.
  return { path, target, ...(circle?.hole ? circle : circle && { hole: false }) };
}

function scaleBox([x, y, w, h]: Box, from: Size, to: Size): Box {
  const [sx, sy] = [to[0] / from[0], to[1] / from[1]];
  return [x * sx, y * sy, w * sx, h * sy];
}

function uncheckedRow({ path, name }: InspectedPicture<unknown>): SwapRow {
  return {
    path,
    name,
    error: path ? NOT_CHECKED : NO_PATH,
    target: null,
    newName: null,
    roles: [],
    oldSize: null,
    newSize: null,
    reference: false,
    oldReference: false,
    same: false,
  };
}

import type { LiveSnapshot } from '../../../../common/live/live.ts';
import type { Size } from '../../../../common/live/packs/manifest.ts';
import { readFrameRef, UPLOAD_NAME, UPLOAD_OWNER } from '../../../../common/live/packs/names.ts';
import type { FrameSummary, SkinPackSummary } from '../../../../common/live/packs/views.ts';
import { tr } from '../../../../common/texts/i18n.ts';

type Packs = Pick<LiveSnapshot, 'skins'>;
type PackKind = NonNullable<SkinPackSummary['kind']>;

/** The broken ones too. */
export function skinPacks({ skins }: Packs, kind: PackKind): SkinPackSummary[] {
  return skins.filter((pack) => pack.kind === kind);
}

export function usablePacks(snapshot: Packs, kind: PackKind): SkinPackSummary[] {
  return skinPacks(snapshot, kind).filter(({ error }) => !error);
}

/** The frame that a card names, while this PC can draw it. */
export function findFrame(snapshot: Packs, ref: string): FrameSummary | null {
  const named = readFrameRef(ref);
  const pack = usablePacks(snapshot, 'frame').find(({ id }) => id === named?.pack);
  return pack?.frames?.find(({ id }) => id === named?.frame) ?? null;
}

export function packName({ name, id }: SkinPackSummary): string {
  return shownName(name || id);
}

/** The pack that the app named itself speaks the app's language. */
export function shownName(name: string): string {
  return name === UPLOAD_NAME || name === UPLOAD_OWNER ? tr(name) : name;
}

/** For a list to choose from: art for trying out must not be taken for approved art. */
export function packLabel(pack: SkinPackSummary): string {
  return pack.reference > 0 ? `${packName(pack)} · ${tr('MẪU THỬ')}` : packName(pack);
}

export function sizeText(size: Size | null | undefined): string {
  return size ? size.join(' × ') : '';
}

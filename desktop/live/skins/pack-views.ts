/*
 * Turns a manifest into what pages read: a summary for lists, plus either one solo view or a map
 * of frame views. `packViews` makes the fields that both kinds share and hands them to the branch
 * for the kind, where `addressed` puts a URL in place of each picture's file name. Nothing here
 * reads the disk, so the byte count and the reference hashes must come from the caller.
 */
import type { FrameManifest, SkinManifest, SoloManifest } from '../../../common/live/packs/manifest.ts';
import type { CardFrameView, SkinPackSummary, SoloSkinView } from '../../../common/live/packs/views.ts';
import { mapValues } from './manifest-values.ts';

/** All that pages get of a pack, made once for each version of its manifest. */
export interface PackViews {
  summary: SkinPackSummary;
  solo?: SoloSkinView;
  /** By frame id, then by the side of its plate. */
  frames?: Map<string, { h: CardFrameView; v: CardFrameView }>;
}

export function packViews(manifest: SkinManifest, bytes: number, referenceHashes: ReadonlySet<string>): PackViews {
  const { id, kind, name, version, owner, license, author, sha256 } = manifest;
  // Only files listed with a hash count; logs and other things in the folder don't.
  const files = Object.keys(sha256).length;
  const reference = referenceCount(manifest, referenceHashes);
  const summary = { id, kind, name, version, owner, license, author, files, bytes, reference };
  return manifest.kind === 'solo' ? soloViews(manifest, summary) : frameViews(manifest, summary, referenceHashes);
}

export function referenceCount({ sha256 }: SkinManifest, referenceHashes: ReadonlySet<string>): number {
  // Counts files, not different hashes: two files with the same reference picture count as 2.
  return Object.values(sha256).filter((hash) => referenceHashes.has(hash)).length;
}

function soloViews(manifest: SoloManifest, summary: SkinPackSummary): PackViews {
  const { id, version, name, canvas, suggest, tiers, states, slots, stateSlots, hide, titleInArt } = manifest;
  const layers = mapValues(manifest.layers, (layer) => addressed(manifest, layer));
  const { reference } = summary;
  return {
    summary: { ...summary, canvas, suggest, tiers },
    solo: { id, version, name, reference, canvas, tiers, layers, states, slots, stateSlots, hide, titleInArt },
  };
}

function frameViews(
  manifest: FrameManifest,
  summary: SkinPackSummary,
  referenceHashes: ReadonlySet<string>,
): PackViews {
  const isReference = (picture?: { file: string }) => referenceHashes.has(manifest.sha256[picture?.file ?? ''] ?? '');
  const frames: PackViews['frames'] = new Map();
  const listed = manifest.frames.map((frame) => {
    const { id, url, size, avatar, color, nameBox, plate, tags } = addressed(manifest, frame);
    const plates = plate && mapValues(plate, (picture) => addressed(manifest, picture));
    const view = (side: 'h' | 'v') => {
      // The sides are judged apart: with a reference plate only on `h`, that view is marked and
      // `v` isn't, unless the frame's own picture is one.
      const reference = isReference(frame) || isReference(plate?.[side]);
      return { url, size, avatar, color, nameBox, plate: plates?.[side] ?? null, reference };
    };
    frames.set(id, { h: view('h'), v: view('v') });
    return { id, url, size, avatar, plate: plates, default: frame.default, tags };
  });
  return { summary: { ...summary, frames: listed }, frames };
}

/** The address changes with the picture, so a browser may keep it for good. */
function addressed<Picture extends { file: string }>({ id, sha256 }: SkinManifest, { file, ...picture }: Picture) {
  // `file` is split off so that the rest carries no bare name. For pack `x`, a file `a.png` whose
  // hash starts with 0123456789ab gets `skin/x/a.png?v=0123456789ab`.
  return { url: `skin/${id}/${file}?v=${sha256[file]?.slice(0, 12)}`, ...picture };
}

import type { ImageType } from '../image-info.ts';
import type { Circle, Size } from './manifest.ts';
import type { SkinPackSummary } from './views.ts';

/** What the MC does with the picture packs of this PC: by action, its payload and its answer. */
export interface SkinActions {
  list(): SkinPackSummary[];
  /** Asks for a folder. Answers the new list, null when cancelled. */
  import(): SkinPackSummary[] | null;
  remove(id: string): SkinPackSummary[];
  /** The chosen paths, null when cancelled. */
  'replace-pick'(): string[] | null;
  /** What a replacement would do; nothing is written. */
  'replace-inspect'(payload: { id: string; paths: readonly string[] }): ReplacementPlanRow[];
  replace(payload: Consent & { id: string; items: readonly ReplaceItem[] }): ReplaceResult & {
    packs: SkinPackSummary[];
  };
}

/** The same for the frames uploaded on this PC. */
export interface FrameActions {
  /** The chosen paths, null when cancelled. */
  pick(): string[] | null;
  inspect(paths: readonly string[]): PictureInfo[];
  import(payload: Consent & { items: readonly FrameUploadItem[] }): FrameUploadResult;
  /** With or without the pack's id before it. False: there is no such frame. */
  remove(frameId: string): SkinPackSummary | false;
}

/** Every picture but a reference picture needs both. */
export interface Consent {
  /** 1 to 60 characters. */
  uploader: string;
  rightsConfirmed: boolean;
}

/** What is known of a picture file. */
export interface PictureInfo {
  path: string;
  name: string;
  bytes: number;
  type: ImageType | null;
  width: number | null;
  height: number | null;
  animated: boolean;
  /** Null for a file that wasn't read whole. */
  sha256: string | null;
  reference: boolean;
  /** The name of an installed pack that holds the same bytes. */
  duplicateOf: string | null;
  /** Why it can't be used. */
  error: string | null;
}

export interface FrameUploadItem {
  path: string;
  /** The frame's id is made of it; of the file's name without it. */
  name?: string;
  /** In the picture's pixels; the middle without it. */
  avatar?: Circle | null;
  /** The avatar sits in a closed hole. */
  hole?: boolean;
  /** Paths of the text plates. */
  plateH?: string | null;
  plateV?: string | null;
}

export interface SkippedPicture {
  name: string;
  reason: string;
}

export interface FrameUploadResult {
  /** The new frames' ids. */
  added: string[];
  skipped: SkippedPicture[];
  /** Null while there is no upload pack. */
  summary: SkinPackSummary | null;
}

export interface ReplacementPlanRow
  extends Pick<PictureInfo, 'path' | 'name' | 'type' | 'bytes' | 'sha256' | 'reference' | 'error'> {
  /** The pack's file that the picture replaces. */
  target: string | null;
  /** The target's name with the picture's type as its extension. */
  newName: string | null;
  /** What uses the target: `layer:KEY`, `frame:ID`, `plate:ID:h`, `plate:ID:v`. */
  roles: string[];
  /** In pixels. */
  oldSize: Size | null;
  newSize: Size | null;
  oldReference: boolean;
  /** The pack has these very bytes there: nothing to do. */
  same: boolean;
}

export interface ReplaceItem {
  path: string;
  /** Found by the picture's name without it. */
  target?: string | null;
  /** For a frame, in the new picture's pixels; without it the old circle is scaled. */
  avatar?: Circle | null;
  /** Only read in the upload pack. */
  hole?: boolean;
}

export interface ReplacedFile {
  target: string;
  /** Its name now. */
  file: string;
  /** The picture's name on this PC. */
  from: string;
  sha256: string;
  reference: boolean;
}

export interface ReplaceResult {
  replaced: ReplacedFile[];
  skipped: SkippedPicture[];
  summary: SkinPackSummary;
}

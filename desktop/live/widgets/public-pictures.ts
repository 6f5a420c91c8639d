import { hash } from 'node:crypto';
import { statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { imageType } from '../../../common/live/image-info.ts';
import type { LayerView, SoloSkinView } from '../../../common/live/packs/views.ts';
import {
  type PictureKind,
  type PictureName,
  RELAY_PICTURE,
  readPictureKey,
  type WidgetPicture,
} from '../../../common/live/widget-push.ts';
import { quietly } from '../../../common/quietly.ts';
import { refuse } from '../checks.ts';
import type { SkinStore } from '../skins/skin-store.ts';
import { findPicture, type PictureStores } from './widget-content.ts';

/** A picture that a widget server elsewhere must have before a state may name it. */
export interface PictureUpload extends PictureName {
  /** What the state calls it, without `asset/`. */
  key: string;
  path: string;
  bytes: number;
  /** A text plate is of no use before one of these frames is there. */
  after: readonly string[] | null;
  /** The Solo pack that it is a layer of. */
  pack?: string;
}

interface LayerUpload {
  key: string;
  layer: LayerView;
  file: PictureUpload;
}

export interface PictureSources extends PictureStores {
  readonly skins: Pick<SkinStore, 'file' | 'get' | 'referenceHashes'>;
}

/** Decides which pictures may leave this PC. Reference art never does, and nothing does while its list is unknown. */
export class PublicPictures {
  readonly #sources: PictureSources;
  /** The store makes a new view when a pack changes. Looking at eighty files with every gift would be felt on Windows. */
  readonly #packs = new WeakMap<SoloSkinView, readonly LayerUpload[]>();

  constructor(sources: PictureSources) {
    this.#sources = sources;
  }

  /** The picture behind an address of the PC's own widget state; null when it stays here. */
  find(kind: PictureKind, url: string): PictureUpload | null {
    const [store = '', folder, file] = url.replace(/\?.*/, '').split('/');
    const stored = findPicture(this.#sources, store, folder, file);
    if (!stored || !this.#mayLeave(stored.sha256)) return null;
    const key = `${kind}/${stored.sha256}.${stored.type.replace('image/', '')}`;
    const name = readPictureKey(key);
    const bytes = quietly(() => statSync(stored.path).size);
    if (!name || bytes === null || bytes > RELAY_PICTURE[kind]) return null;
    return { ...name, key, path: stored.path, bytes, after: null };
  }

  /** The layers of a Solo pack with their files; null unless every one of them may go. */
  findLayers(skin: SoloSkinView): readonly LayerUpload[] | null {
    const known = this.#packs.get(skin);
    if (known) return known;
    if (!this.#soloLeaves(skin.id)) return null;
    const layers: LayerUpload[] = [];
    for (const [key, layer] of Object.entries(skin.layers)) {
      const file = this.find('skin', layer.url);
      if (!file) return null;
      layers.push({ key, layer, file: { ...file, pack: skin.id } });
    }
    this.#packs.set(skin, layers);
    return layers;
  }

  /** The bytes to send. They are checked once more: the file may have been replaced since it was listed. */
  async read({ kind, name, type, path, sha256, extension, pack }: PictureUpload): Promise<WidgetPicture> {
    const data = await readFile(path);
    const isSame = data.length <= RELAY_PICTURE[kind] && hash('sha256', data) === sha256;
    const mayLeave = this.#mayLeave(sha256) && (pack === undefined || this.#soloLeaves(pack));
    if (!isSame || !mayLeave || imageType(data) !== extension) refuse('Thiếu nội dung ảnh đã kiểm.');
    return { kind, name, type, data };
  }

  /** One reference picture keeps a whole pack here, even one that no layer uses. */
  #soloLeaves(packId: string): boolean {
    const manifest = this.#sources.skins.get(packId);
    return manifest?.kind === 'solo' && Object.values(manifest.sha256).every((sha256) => this.#mayLeave(sha256));
  }

  #mayLeave(sha256: string): boolean {
    const { referenceHashes } = this.#sources.skins;
    return referenceHashes.size > 0 && !referenceHashes.has(sha256);
  }
}

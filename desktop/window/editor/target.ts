/** What the track editor is opened for, and hands back unchanged. */
export interface TrackEditorTarget {
  kind: 'pad' | 'music' | 'dancer';
  /** The pad or Dancer track; none for a new pad. */
  id?: string;
  /** Of music: the playlist entry; of a new pad: the file to start with. */
  assetId?: string;
  /** Of a pad: where the editor was opened from. */
  slot?: number;
  categoryId?: string;
  roomId: string;
  /** The page to show first. */
  page?: 'basic' | 'keys' | 'trim' | 'personal';
}

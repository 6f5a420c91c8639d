/** What a panel takes by drag and drop, for all the places in it. */
export interface DropPlaces {
  /** The place that would take this drag; null refuses it. */
  placeOf(event: DragEvent, target: Element): HTMLElement | null;
  /** The class that marks the place meanwhile; `over` unless given. */
  markOf?(event: DragEvent, place: HTMLElement): string;
  onDrop(place: HTMLElement, event: DragEvent): void;
}

/** Listens on the panel and marks the place under the drag. */
export function listenToDrops(panel: HTMLElement, { placeOf, markOf = () => 'over', onDrop }: DropPlaces): void {
  let marked: HTMLElement | null = null;
  let shown = '';
  const mark = (place: HTMLElement | null, name = '') => {
    if (place === marked && name === shown) return;
    if (shown) marked?.classList.remove(shown);
    if (name) place?.classList.add(name);
    marked = place;
    shown = name;
  };
  const findPlace = (event: DragEvent) =>
    event.target instanceof Element && event.dataTransfer ? placeOf(event, event.target) : null;

  panel.addEventListener('dragover', (event) => {
    const place = findPlace(event);
    mark(place, place ? markOf(event, place) : '');
    if (!place || !event.dataTransfer) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = carriesFiles(event) ? 'copy' : 'move';
  });
  panel.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node) || !panel.contains(relatedTarget)) mark(null);
  });
  panel.addEventListener('drop', (event) => {
    const place = findPlace(event);
    mark(null);
    if (!place) return;
    event.preventDefault();
    onDrop(place, event);
  });
}

export function carriesFiles({ dataTransfer }: DragEvent): boolean {
  return dataTransfer?.types.includes('Files') ?? false;
}

export function droppedFiles({ dataTransfer }: DragEvent): File[] {
  return [...(dataTransfer?.files ?? [])];
}

/** A file dropped where nothing takes it must not replace the page. */
export function swallowStrayFiles(): void {
  const swallow = (event: DragEvent) => {
    if (carriesFiles(event)) event.preventDefault();
  };
  addEventListener('dragover', swallow);
  addEventListener('drop', swallow);
}

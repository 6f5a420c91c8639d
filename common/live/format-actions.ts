// What the MC can do in each format. Dancers are named by their ids.

export interface DuelPair {
  defender: string;
  challenger: string;
}

export interface DuelActions {
  /** A new match, of the line-up in the settings. */
  ready(): void;
  /** The pair of the next bout; opens a match when there is none. */
  pick(pair: DuelPair): void;
  start(): void;
  /** `target`: the votes that the beaten defender needs. */
  revive(target: number): void;
  next(): void;
  end(): void;
}

export interface SoloActions {
  start(performer: string): void;
  fever(): void;
  finish(): void;
  close(): void;
}

export interface TudoActions {
  /** Answers the id of the turn's round. */
  start(performer: string): number;
  end(): void;
  close(): void;
}

export interface MultipkActions {
  start(): void;
  end(): void;
  close(): void;
}

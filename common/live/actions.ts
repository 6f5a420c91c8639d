// Some operations of the bridge do one of several things. A table names each action with its arguments and its answer.

type Table<Actions> = Record<keyof Actions, (...args: never[]) => unknown>;

export type Operation<Actions extends Table<Actions>> = <Action extends keyof Actions>(
  action: Action,
  ...args: Parameters<Actions[Action]>
) => Promise<ReturnType<Actions[Action]>>;

/** The same for one room. */
export type RoomOperation<Actions extends Table<Actions>> = <Action extends keyof Actions>(
  roomId: string,
  action: Action,
  ...args: Parameters<Actions[Action]>
) => Promise<ReturnType<Actions[Action]>>;

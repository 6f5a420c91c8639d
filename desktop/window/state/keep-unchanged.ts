/**
 * The new value, in which every part that says the same as before is the very object it was. So whoever draws from it
 * sees by identity what has changed. Both are plain data; `next` is worked on in place, which never changes what it says.
 */
export function keepUnchanged<Value>(before: Value, next: Value): Value {
  return adopt(before, next) ? before : next;
}

/** Puts the equal parts of `before` into `next`; answers whether all of it is equal. */
function adopt(before: unknown, next: unknown): boolean {
  if (before === next) return true;
  if (!isBranch(before) || !isBranch(next) || Array.isArray(before) !== Array.isArray(next)) return false;
  const keys = Object.keys(next);
  let isEqual = keys.length === Object.keys(before).length;
  // A record of a list is found by its id: it may have moved.
  const byId = Array.isArray(before) ? new Map(before.map((item: unknown) => [idOf(item), item])) : undefined;
  for (const key of keys) {
    const id = idOf(next[key]);
    const old = id !== undefined && byId?.has(id) ? byId.get(id) : before[key];
    if (adopt(old, next[key])) next[key] = old;
    if (next[key] !== before[key]) isEqual = false;
  }
  return isEqual;
}

function isBranch(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}

function idOf(item: unknown): unknown {
  return isBranch(item) ? item.id : undefined;
}

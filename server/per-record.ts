/**
 * Remembers what was made of a record for as long as the record lives. The server's records are replaced and never
 * changed in place, so a result holds until its record is gone.
 */
export function perRecord<Key extends object, Result>(make: (record: Key) => Result): (record: Key) => Result {
  const results = new WeakMap<Key, { result: Result }>();
  return (record) => {
    let known = results.get(record);
    if (!known) {
      known = { result: make(record) };
      results.set(record, known);
    }
    return known.result;
  };
}

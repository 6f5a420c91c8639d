/**
 * Remembers what was made of a record for as long as the record lives. Only for records that are replaced and never
 * changed in place: a result holds until its record is gone.
 */
export function perRecord<Key extends object, Result extends object>(make: (record: Key) => Result) {
  const results = new WeakMap<Key, Result>();
  return (record: Key): Result => {
    const result = results.get(record) ?? make(record);
    results.set(record, result);
    return result;
  };
}

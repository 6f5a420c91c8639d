/** A moment in local time as it stands in names of files: 20261226-203005. */
export function localStamp(at: number): string {
  const date = new Date(at);
  const two = (value: number) => String(value).padStart(2, '0');
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())];
  return `${day.join('')}-${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join('')}`;
}

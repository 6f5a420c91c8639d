import { isRecord } from '../../../../common/record-checks.ts';

// Checks of what a match, a draw, a vote or a round in teams has stored. The file may have been edited, and a view must
// never fail on it.

export type Shape<Value> = (value: unknown) => value is Value;

export const aText: Shape<string> = (value) => typeof value === 'string';
export const aFlag: Shape<boolean> = (value) => typeof value === 'boolean';
export const aNumber = Number.isFinite as Shape<number>;

export function anyOf<const Choice>(...choices: Choice[]): Shape<Choice> {
  return (value): value is Choice => choices.some((choice) => choice === value);
}

export function orNull<Value>(shape: Shape<Value>): Shape<Value | null> {
  return (value) => value === null || shape(value);
}

export function orAbsent<Value>(shape: Shape<Value>): Shape<Value | undefined> {
  return (value) => value === undefined || shape(value);
}

export function listOf<Value>(shape: Shape<Value>): Shape<Value[]> {
  return (value): value is Value[] => Array.isArray(value) && value.every(shape);
}

export function mapOf<Value>(shape: Shape<Value>): Shape<Record<string, Value>> {
  return (value): value is Record<string, Value> => isRecord(value) && Object.values(value).every(shape);
}

export function recordOf<Value>(fields: { [Field in keyof Required<Value>]: Shape<Value[Field]> }): Shape<Value> {
  const shapes = Object.entries<Shape<unknown>>(fields);
  return (value): value is Value => isRecord(value) && shapes.every(([field, shape]) => shape(value[field]));
}

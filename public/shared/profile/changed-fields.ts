/**
 * A save writes the fields that differ from what was painted, and no others: whatever else changed meanwhile, in
 * another tab or overnight, stays as it is.
 */

/** Of `fields`, those that differ, with their new values. */
export const changedFields = <Row extends object, Field extends keyof Row>(
  fields: readonly Field[],
  before: Row,
  after: Row,
): Partial<Pick<Row, Field>> =>
  Object.fromEntries(
    fields.filter((field) => after[field] !== before[field]).map((field) => [field, after[field]]),
  ) as Partial<Pick<Row, Field>>

/**
 * Finds the fields that the user has changed. A save writes only those, so that changes made elsewhere since the form
 * was rendered, such as in another tab, are not overwritten.
 */

/** Returns those of `fields` that differ, with their new values. */
export const changedFields = <Row extends object, Field extends keyof Row>(
  fields: readonly Field[],
  before: Row,
  after: Row,
): Partial<Pick<Row, Field>> =>
  Object.fromEntries(
    fields.filter((field) => after[field] !== before[field]).map((field) => [field, after[field]]),
  ) as Partial<Pick<Row, Field>>

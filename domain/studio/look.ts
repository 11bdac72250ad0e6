/** What a class is called, and its colour. */
const PLAIN = '#6d8cff'

interface ClassType {
  id: number
  name: string | null
  color: string | null
}

/** Its type may be gone. */
export function lookOf(
  types: readonly ClassType[],
  { class_type_id, title }: { class_type_id: number | null; title: string | null },
): { name: string; color: string } {
  const type = types.find(({ id }) => id === class_type_id)
  return { name: type?.name || title || 'שיעור', color: type?.color || PLAIN }
}

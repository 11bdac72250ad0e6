/** The name and colour of a studio class. This colour is for classes without their own. */
const PLAIN = '#6d8cff'

interface ClassType {
  id: number
  name: string | null
  color: string | null
}

/** Returns the class's name and colour. Its type may have been deleted. */
export function nameAndColor(
  types: readonly ClassType[],
  { class_type_id, title }: { class_type_id: number | null; title: string | null },
): { name: string; color: string } {
  const type = types.find(({ id }) => id === class_type_id)
  return { name: type?.name || title || 'שיעור', color: type?.color || PLAIN }
}

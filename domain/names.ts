/**
 * Names the items that have no name, because logs refer to meals and training days by it. `propose` returns the first
 * choice for `nth` 1, and the next ones while the name is taken.
 */
export function withNames<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string,
  named: (item: Item, name: string) => Item,
  propose: (item: Item, nth: number, index: number) => string,
): Item[] {
  const taken = new Set(items.map((item) => nameOf(item).trim()))
  return items.map((item, index) => {
    if (nameOf(item).trim()) return item
    let nth = 1
    while (taken.has(propose(item, nth, index))) nth++
    const name = propose(item, nth, index)
    taken.add(name)
    return named(item, name)
  })
}

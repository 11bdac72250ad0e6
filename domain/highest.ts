/** Returns the item with the highest score above 0; on a tie, the first. */
export function highest<Item>(
  items: readonly Item[],
  scoreOf: (item: Item) => number,
): { item: Item; score: number } | undefined {
  let best: { item: Item; score: number } | undefined
  for (const item of items) {
    const score = scoreOf(item)
    if (score > (best?.score ?? 0)) best = { item, score }
  }
  return best
}

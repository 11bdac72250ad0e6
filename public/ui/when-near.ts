/** Calls `run` once, when an element is about to scroll into view. Most cards are never scrolled to their end. */
export function whenNear(element: Element, run: () => unknown): void {
  const observer = new IntersectionObserver(
    ([entry]) => {
      if (!entry?.isIntersecting) return
      observer.disconnect()
      run()
    },
    { rootMargin: '800px' },
  )
  observer.observe(element)
}

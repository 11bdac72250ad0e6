/** Calls `run` once, when an element is about to scroll into view. Most cards are never scrolled to their end. */
export function whenNear(element: Element, run: () => unknown): void {
  const observer = new IntersectionObserver(
    (entries) => {
      // A jump can bring the element near before its first entry is delivered: then there are two.
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return
      observer.disconnect()
      run()
    },
    { rootMargin: '800px' },
  )
  observer.observe(element)
}

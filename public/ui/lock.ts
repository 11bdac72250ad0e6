/** Disables an element while `work` runs, because what is typed there in the meantime would be lost. */
export async function withLocked<T>(element: HTMLElement | null, work: () => Promise<T>): Promise<T> {
  const wasLocked = !!element?.inert
  element?.toggleAttribute('inert', true)
  try {
    return await work()
  } finally {
    element?.toggleAttribute('inert', wasLocked)
  }
}

/** Disables the card while `work` runs, because the card is about to close or its trainee is getting a new address. */
export async function withCardLocked<T>(work: () => Promise<T>): Promise<T> {
  const element = document.getElementById('card')
  const wasLocked = !!element?.inert
  element?.toggleAttribute('inert', true)
  try {
    return await work()
  } finally {
    element?.toggleAttribute('inert', wasLocked)
  }
}

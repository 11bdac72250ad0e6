/** Disables the card while `work` runs, because the card is about to close or its trainee is getting a new address. */
export async function withCardLocked<T>(work: () => Promise<T>): Promise<T> {
  const place = document.getElementById('card')
  place?.toggleAttribute('inert', true)
  try {
    return await work()
  } finally {
    place?.toggleAttribute('inert', false)
  }
}

/**
 * While this runs, nothing on the card can be pressed: what it stands for is being left, or moved to another
 * address.
 */
export async function withCardLocked<T>(work: () => Promise<T>): Promise<T> {
  const place = document.getElementById('card')
  place?.toggleAttribute('inert', true)
  try {
    return await work()
  } finally {
    place?.toggleAttribute('inert', false)
  }
}

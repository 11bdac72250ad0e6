/** The trainee whose card is open, kept on this device: a reload opens him again. */
const OPEN_CLIENT_KEY = 'zv_open_client'

export function rememberOpenClient(email: string | null): void {
  try {
    if (email) localStorage.setItem(OPEN_CLIENT_KEY, email)
    else localStorage.removeItem(OPEN_CLIENT_KEY)
  } catch {
    // Storage that is full or forbidden: the card is just not opened again.
  }
}

export function rememberedClient(): string | null {
  try {
    return localStorage.getItem(OPEN_CLIENT_KEY)
  } catch {
    return null
  }
}

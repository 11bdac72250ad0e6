/** Reads and writes `localStorage`. Storage may be full or forbidden: the pages then work without it. */
export function remembered(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** False if the browser blocks this site's storage. A session then ends with the page that it began on. */
export function mayRemember(): boolean {
  try {
    return !!localStorage
  } catch {
    return false
  }
}

/** Returns a value that was remembered as JSON. Null if there is none, or if it can't be read. */
export function parsed<T>(json: string | null): T | null {
  try {
    return JSON.parse(json ?? 'null')
  } catch {
    return null
  }
}

export function remember(key: string, text: string | null): void {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    // No page depends on it.
  }
}

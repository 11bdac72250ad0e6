/** Folders and names for uploaded files. Paths hold Latin letters only. The database computes the same folder names. */

/** Returns a trainee's folder: their address, or a hash of it when fewer than three Latin letters or digits remain. */
export function storageWho(address: string): string {
  const cleaned = address.replace(/[^A-Za-z0-9._@-]/g, '')
  return (cleaned.match(/[A-Za-z0-9]/g) ?? []).length >= 3 ? cleaned : `c${numberOf(address)}`
}

function numberOf(address: string): string {
  let number = 0
  for (const letter of address) number = (Math.imul(number, 31) + letter.charCodeAt(0)) | 0
  return Math.abs(number).toString(36)
}

/**
 * Returns a unique part for a new file's name: the time in ms and 32 random hex digits. Anybody can open a public link,
 * so links must be impossible to guess.
 */
export function fileStamp(): string {
  const chance = crypto.getRandomValues(new Uint8Array(16))
  return `${Date.now()}_${[...chance].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`
}

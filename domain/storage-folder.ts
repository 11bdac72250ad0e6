/** Folders and names of the files that people upload. Paths hold Latin letters only; the database counts the same way. */

/** A trainee's folder: his address, or a number where too little of that is left. */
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
 * The part of a new file's name that no other has: the millisecond, and 32 random digits. Anybody may open a public link,
 * so nobody must be able to guess one.
 */
export function fileStamp(): string {
  const chance = crypto.getRandomValues(new Uint8Array(16))
  return `${Date.now()}_${[...chance].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`
}

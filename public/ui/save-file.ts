/**
 * How long the file stays available, in ms. An iPhone asks the user first, and reads the file only after the answer.
 */
const KEPT = 10 * 60_000

/** Saves a file to the device's downloads. */
export function saveFile(content: Blob, name: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), KEPT)
}

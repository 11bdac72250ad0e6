/** Milliseconds. An iPhone asks first whether to download the file, and reads it after the answer. */
const KEPT = 10 * 60_000

/** Puts a file among the downloads of the device. */
export function saveFile(content: Blob, name: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), KEPT)
}

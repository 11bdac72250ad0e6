/** Files that strangers send. What one is shows in its first bytes, whatever its sender calls it. */

interface SentFile {
  bytes: Uint8Array<ArrayBuffer>
  /** Of its name. */
  ending: string
  type: string
}

/** By their first bytes, as `latin1` shows them. A drawing (svg) can hold a script, and is none of them. */
const PICTURES: readonly (readonly [begin: RegExp, ending: string, type: string])[] = [
  [/^\x89PNG\r\n/, 'png', 'image/png'],
  [/^\xff\xd8\xff/, 'jpg', 'image/jpeg'],
  [/^RIFF.{4}WEBP/s, 'webp', 'image/webp'],
  [/^GIF8[79]a/, 'gif', 'image/gif'],
  [/^.{4}ftypavif/s, 'avif', 'image/avif'],
  [/^.{4}ftyp(hei[cx]|mif1)/s, 'heic', 'image/heic'],
]

/** The picture in a data address, or null. */
export function pictureIn(address: string): SentFile | null {
  const [head] = /^data:image\/[a-z+]+;base64,/.exec(address) ?? []
  const bytes = head && address.length > SHORTEST ? decoded(address.slice(head.length)) : null
  const known = bytes && PICTURES.find(([begin]) => begin.test(beginOf(bytes)))
  return known ? { bytes, ending: known[1], type: known[2] } : null
}

/** With or without the head of a data address. Null when there is none; fails when it is something else. */
export function pdfIn(text: string): SentFile | null {
  if (text.length <= SHORTEST) return null
  const bytes = decoded(text.replace(/^data:application\/pdf;base64,/, ''))
  if (!beginOf(bytes).startsWith('%PDF-')) throw new Error('הקובץ אינו PDF')
  return { bytes, ending: 'pdf', type: 'application/pdf' }
}

/** Anything shorter is no file. */
const SHORTEST = 100

const decoded = (text: string) => new Uint8Array(Buffer.from(text, 'base64'))

const beginOf = (bytes: Uint8Array): string => Buffer.from(bytes.subarray(0, 16)).toString('latin1')

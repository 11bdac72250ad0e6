/** Reads files that strangers send. The first bytes tell a file's type, whatever its sender calls it. */

interface SentFile {
  bytes: Uint8Array<ArrayBuffer>
  /** The file name's extension, without the dot. */
  ending: string
  type: string
}

/** Picture types by their first bytes, read as `latin1`. SVG is left out on purpose: it can contain a script. */
const PICTURES: readonly (readonly [begin: RegExp, ending: string, type: string])[] = [
  [/^\x89PNG\r\n/, 'png', 'image/png'],
  [/^\xff\xd8\xff/, 'jpg', 'image/jpeg'],
  [/^RIFF.{4}WEBP/s, 'webp', 'image/webp'],
  [/^GIF8[79]a/, 'gif', 'image/gif'],
  [/^.{4}ftypavif/s, 'avif', 'image/avif'],
  [/^.{4}ftyp(hei[cx]|mif1)/s, 'heic', 'image/heic'],
]

/** Returns the picture in a data URL, or null. */
export function pictureIn(dataUrl: string): SentFile | null {
  const [head] = /^data:image\/[a-z+]+;base64,/.exec(dataUrl) ?? []
  const bytes = head && dataUrl.length > SHORTEST ? decoded(dataUrl.slice(head.length)) : null
  const known = bytes && PICTURES.find(([begin]) => begin.test(firstBytes(bytes)))
  return known ? { bytes, ending: known[1], type: known[2] } : null
}

/** Reads a PDF with or without the prefix of a data URL. Returns null if there is none, and throws for another type. */
export function pdfIn(text: string): SentFile | null {
  if (text.length <= SHORTEST) return null
  const bytes = decoded(text.replace(/^data:application\/pdf;base64,/, ''))
  if (!firstBytes(bytes).startsWith('%PDF-')) throw new Error('הקובץ אינו PDF')
  return { bytes, ending: 'pdf', type: 'application/pdf' }
}

/** In characters. A shorter text can't be a file. */
const SHORTEST = 100

const decoded = (text: string) => new Uint8Array(Buffer.from(text, 'base64'))

const firstBytes = (bytes: Uint8Array): string => Buffer.from(bytes.subarray(0, 16)).toString('latin1')

/** Lets the user choose files from the device. Call it in a click handler: browsers block the file picker otherwise. */
import { toast } from './toast.ts'

interface Wanted {
  /** "video/*", "image/*" or file extensions, as in the `accept` attribute of a file input. */
  accept: string
  several?: boolean
  /** Opens a phone's rear camera instead of the file picker. */
  byCamera?: boolean
}

/**
 * Resolves with the chosen files, or with none if the user cancels. Leaves out empty files, and unreadable pictures
 * where only pictures are accepted, and tells the user so.
 */
export async function chooseFiles({ accept, several = false, byCamera }: Wanted): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: several })
  if (byCamera) input.capture = 'environment'
  input.hidden = true
  document.body.append(input) // some phones fire no events for an input outside the page
  const chosen = await new Promise<File[]>((done) => {
    input.onchange = () => done([...(input.files ?? [])])
    input.oncancel = () => done([])
    input.click()
  }).finally(() => input.remove())
  const filled = chosen.filter(({ size }) => size)
  leftOut(chosen, filled, 'הקובץ ריק')
  if (accept.split(',').some((kind) => !kind.startsWith('image/'))) return filled
  const isSeen = await Promise.all(filled.map(isPicture))
  const seen = filled.filter((_, index) => isSeen[index])
  leftOut(filled, seen, 'אי אפשר להציג כתמונה')
  return seen
}

function leftOut(from: readonly File[], kept: readonly File[], why: string): void {
  const names = from.filter((file) => !kept.includes(file)).map(({ name }) => name)
  if (names.length) toast(`${why}: ${names.join(', ')}`, 'err', { seconds: 5 })
}

/** Tries to load the file as a picture, because its name and type may be wrong. */
async function isPicture(file: File): Promise<boolean> {
  const image = new Image()
  return new Promise<boolean>((done) => {
    image.onload = () => done(true)
    image.onerror = () => done(false)
    image.src = URL.createObjectURL(file)
  }).finally(() => URL.revokeObjectURL(image.src))
}

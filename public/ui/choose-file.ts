/** Lets the person choose files of his device. Only in answer to a press: browsers open the choice then alone. */
import { toast } from './toast.ts'

interface Wanted {
  /** "video/*", "image/*" or endings, as a file input takes them. */
  accept: string
  several?: boolean
  /** Of a phone: its camera at the back, for what he films now. */
  byCamera?: boolean
}

/** Empty when he changed his mind. Without those that hold nothing, or no picture where one is wanted: he is told. */
export async function chooseFiles({ accept, several = false, byCamera }: Wanted): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: several })
  if (byCamera) input.capture = 'environment'
  input.hidden = true
  document.body.append(input) // some phones tell nothing of an input that stands on no page
  const chosen = await new Promise<File[]>((done) => {
    input.onchange = () => done([...(input.files ?? [])])
    input.oncancel = () => done([])
    input.click()
  }).finally(() => input.remove())
  const filled = chosen.filter(({ size }) => size)
  leftOut(chosen, filled, 'הקובץ ריק')
  if (accept.split(',').some((kind) => !kind.startsWith('image/'))) return filled
  const isSeen = await Promise.all(filled.map(isPicture))
  const seen = filled.filter((_, place) => isSeen[place])
  leftOut(filled, seen, 'אי אפשר להציג כתמונה')
  return seen
}

function leftOut(from: readonly File[], kept: readonly File[], why: string): void {
  const names = from.filter((file) => !kept.includes(file)).map(({ name }) => name)
  if (names.length) toast(`${why}: ${names.join(', ')}`, 'err', { seconds: 5 })
}

/** Whatever its name says. */
async function isPicture(file: File): Promise<boolean> {
  const image = new Image()
  return new Promise<boolean>((done) => {
    image.onload = () => done(true)
    image.onerror = () => done(false)
    image.src = URL.createObjectURL(file)
  }).finally(() => URL.revokeObjectURL(image.src))
}

/** Lets the person choose files of his device. Only in answer to a press: browsers open the choice then alone. */
import { toast } from './toast.ts'

interface Wanted {
  /** "video/*", "image/*" or endings, as a file input takes them. */
  accept: string
  several?: boolean
  /** Of a phone: its camera at the back, for what he films now. */
  byCamera?: boolean
}

/** Empty when he changed his mind. Of pictures only those that can be shown: he is told of the others. */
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
  if (accept.split(',').some((kind) => !kind.startsWith('image/'))) return chosen
  const unseen = new Set<File>()
  await Promise.all(chosen.map(async (file) => (await isPicture(file)) || unseen.add(file)))
  if (unseen.size) {
    const names = [...unseen].map(({ name }) => name).join(', ')
    toast(`אי אפשר להציג כתמונה: ${names}`, 'err', { seconds: 5 })
  }
  return chosen.filter((file) => !unseen.has(file))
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

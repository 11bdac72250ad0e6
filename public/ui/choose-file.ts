/** Lets the person choose files of his device. Only in answer to a press: browsers open the choice then alone. */
interface Wanted {
  /** "video/*", "image/*" or endings, as a file input takes them. */
  accept: string
  several?: boolean
  /** Of a phone: its camera at the back, for what he films now. */
  byCamera?: boolean
}

/** Empty when he changed his mind. */
export function chooseFiles({ accept, several = false, byCamera }: Wanted): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: several })
  if (byCamera) input.capture = 'environment'
  input.hidden = true
  document.body.append(input) // some phones tell nothing of an input that stands on no page
  return new Promise<File[]>((done) => {
    input.onchange = () => done([...(input.files ?? [])])
    input.oncancel = () => done([])
    input.click()
  }).finally(() => input.remove())
}

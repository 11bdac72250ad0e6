/** Lets the person choose files of his device. Only in answer to a press: browsers open the choice then alone. */
export interface Wanted {
  /** "video/*", "image/*" or endings, as a file input takes them. */
  accept: string
  several?: boolean
}

/** Empty when he changed his mind. */
export function chooseFiles({ accept, several = false }: Wanted): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: several })
  return new Promise((done) => {
    input.onchange = () => done([...(input.files ?? [])])
    input.oncancel = () => done([])
    input.click()
  })
}

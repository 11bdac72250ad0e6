/** Puts a text on the clipboard. False when it was not copied. */
export async function copyText(text: string): Promise<boolean> {
  try {
    if (!isSecureContext || !navigator.clipboard) return copyBySelection(text)
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}

/** Pages without a secure connection have no clipboard, but a selection can still be copied. */
function copyBySelection(text: string): boolean {
  const field = Object.assign(document.createElement('textarea'), { value: text, readOnly: true })
  field.className = 'unseen'
  const place = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body
  place.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  return isCopied
}

/** Copies a text to the clipboard. Resolves with false if that failed. */
export async function copyText(text: string): Promise<boolean> {
  try {
    if (!isSecureContext || !navigator.clipboard) return copyBySelection(text)
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}

/** Pages without HTTPS have no clipboard API, but can still copy a selection. */
function copyBySelection(text: string): boolean {
  const field = Object.assign(document.createElement('textarea'), { value: text, readOnly: true })
  field.className = 'unseen'
  const host = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body
  host.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  return isCopied
}

/**
 * What pages of text are made of. It runs while they are built, never in a browser. In a guide, words in <b> are those
 * of the screen that it tells of.
 */

const each = (texts: readonly string[], tag: string): string =>
  texts.map((text) => `<${tag}>${text}</${tag}>`).join('')

/** What is done one after the other. */
export const steps = (...texts: string[]): string => `<ol class="steps">${each(texts, 'li')}</ol>`

export const points = (...texts: string[]): string => `<ul class="points">${each(texts, 'li')}</ul>`

/** What one should know before, or what makes it easier. */
export const tip = (text: string): string => `<p class="tip">${text}</p>`

export const table = (heads: readonly string[], rows: readonly (readonly string[])[]): string => `
  <div class="table"><table>
    <thead><tr>${each(heads, 'th')}</tr></thead>
    <tbody>${each(
      rows.map((row) => each(row, 'td')),
      'tr',
    )}</tbody>
  </table></div>`

/** A line that opens below itself. */
export const unfold = (title: string, text: string): string =>
  `<details class="unfold"><summary>${title}</summary><div>${text}</div></details>`

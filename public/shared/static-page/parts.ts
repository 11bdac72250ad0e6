/**
 * Builds the HTML of text pages such as guides. It runs at build time, never in a browser. In a guide, <b> marks words
 * exactly as they appear on the screen.
 */

const each = (texts: readonly string[], tag: string): string =>
  texts.map((text) => `<${tag}>${text}</${tag}>`).join('')

/** A numbered list of steps. */
export const steps = (...texts: string[]): string => `<ol class="steps">${each(texts, 'li')}</ol>`

export const points = (...texts: string[]): string => `<ul class="points">${each(texts, 'li')}</ul>`

/** A highlighted hint. */
export const tip = (text: string): string => `<p class="tip">${text}</p>`

export const table = (heads: readonly string[], rows: readonly (readonly string[])[]): string => `
  <div class="table"><table>
    <thead><tr>${each(heads, 'th')}</tr></thead>
    <tbody>${each(
      rows.map((row) => each(row, 'td')),
      'tr',
    )}</tbody>
  </table></div>`

/** A title that opens to show its text. */
export const unfold = (title: string, text: string): string =>
  `<details class="unfold"><summary>${title}</summary><div>${text}</div></details>`

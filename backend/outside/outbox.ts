/** Mail that would go out, in a copy for trying things out: printed, and kept in `outbox` in the data folder. */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

export interface SentMail {
  from: string
  to: string[]
  subject: string
  html: string
}

export async function keepMail(dataDir: string, { to, subject, html }: SentMail) {
  const folder = join(dataDir, 'outbox')
  const recipient = to.join(' ')
  const name = `${new Date().toISOString().replaceAll(':', '-')} ${recipient.replace(/[^\w.@-]+/g, '_')}.html`
  // Whoever reads a one-time link signs in with it: only the folder's owner may.
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await writeFile(join(folder, name), html, { mode: 0o600 })
  const links = [...html.matchAll(/href="([^"]+)"/g)].map(([, link]) => link!.replaceAll('&amp;', '&'))
  console.log([`Mail to ${recipient}: ${subject}`, ...links].join('\n  '))
}

/** Replaces sending mail in trial copies: prints it, and saves it in the data folder's `outbox`. */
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
  // Anybody who can read a one-time link can sign in with it, so only the server's own user may.
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await writeFile(join(folder, name), html, { mode: 0o600 })
  const links = [...html.matchAll(/href="([^"]+)"/g)].map(([, link]) => link!.replaceAll('&amp;', '&'))
  console.log([`Mail to ${recipient}: ${subject}`, ...links].join('\n  '))
}

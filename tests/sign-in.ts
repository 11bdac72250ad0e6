/** Opens a page as somebody who has already signed in on this browser. */
import type { Page } from '@playwright/test'
import { connect } from '../backend/client/client.ts'
import type { Town } from './town.ts'

export async function openAs(page: Page, town: Town, role: string, path: string): Promise<void> {
  const kept = new Map<string, string>()
  const store = {
    getItem: (name: string) => kept.get(name) ?? null,
    setItem: (name: string, value: string) => void kept.set(name, value),
    removeItem: (name: string) => void kept.delete(name),
  }
  const { email, password } = town.account(role)
  const { error } = await connect({ url: town.url, key: town.settings.publishableKey, store }).auth.signIn(
    email,
    password,
  )
  if (error) throw new Error(error.message)
  // From any file of the site: a script that runs before each page would sign him in again after he left.
  await page.goto(`${town.url}/manifest.webmanifest`)
  await page.evaluate(
    (entries) => {
      for (const [name, value] of entries) localStorage.setItem(name, value)
    },
    [...kept],
  )
  await page.goto(town.url + path)
}

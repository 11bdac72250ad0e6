/** Gives the page the name, colour and icons under which browsers and phones know it. */
import { type CoachApp, iconOf, manifestOf } from './manifest.ts'

let inMemory = ''

/** A page that can't be dressed up is still the app. */
export function applyPwaBranding(coach: CoachApp): void {
  try {
    const manifest = manifestOf(coach, location.href)
    document.title = manifest.name
    set('meta[name="theme-color"]', 'content', manifest.theme_color)
    set('meta[name="apple-mobile-web-app-title"]', 'content', manifest.short_name)
    set('link[rel="apple-touch-icon"]', 'href', manifest.icons[0]!.src)
    const icon = iconOf(coach)
    if (icon) set('link[rel="icon"]', 'href', icon)

    const file = new Blob([JSON.stringify(manifest)], { type: 'application/manifest+json' })
    const former = inMemory
    inMemory = URL.createObjectURL(file)
    set('link[rel="manifest"]', 'href', inMemory)
    if (former) URL.revokeObjectURL(former)
  } catch (error) {
    console.warn(error)
  }
}

const set = (element: string, attribute: string, value: string): void =>
  document.head.querySelector(element)?.setAttribute(attribute, value)

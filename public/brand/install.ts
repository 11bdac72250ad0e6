/** Gives the page the name, colour and icons under which browsers and phones know it. */
import { type CoachApp, iconOf, manifestOf, panelManifestOf, panelName } from './manifest.ts'

let inMemory = ''

/** The trainee's app. */
export const applyPwaBranding = (coach: CoachApp): void => {
  const manifest = manifestOf(coach, location.href)
  dress({ title: manifest.name, icon: iconOf(coach), manifest })
}

/** His own panel. Without a picture of his it stays as it is. */
export function applyCoachOwnIcon(coach: CoachApp): void {
  const icon = iconOf(coach)
  if (!icon) return
  dress({ title: `${panelName(coach)} — פאנל מאמן`, icon, manifest: panelManifestOf(coach, location.href) })
}

interface Dress {
  title: string
  icon: string | null
  manifest: ReturnType<typeof panelManifestOf>
}

/** A page that can't be dressed up is still the page. */
function dress({ title, icon, manifest }: Dress): void {
  try {
    document.title = title
    set('meta[name="theme-color"]', 'content', manifest.theme_color)
    set('meta[name="apple-mobile-web-app-title"]', 'content', manifest.short_name)
    set('link[rel="apple-touch-icon"]', 'href', manifest.icons[0]!.src)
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

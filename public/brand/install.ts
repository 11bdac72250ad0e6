/** Sets the name, colour and icons that browsers and phones show for the page, also once it is installed as an app. */
import { type CoachApp, iconOf, manifestOf, panelManifestOf, panelName } from './manifest.ts'

let inMemory = ''

/** Brands the trainee's app. */
export const applyPwaBranding = (coach: CoachApp): void => {
  const manifest = manifestOf(coach, location.href)
  dress({ title: manifest.name, icon: iconOf(coach), manifest })
}

/** Brands the coach's own panel. Does nothing for a coach without an icon or a logo. */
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

/** Logs errors instead of throwing: a page without its branding still works. */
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

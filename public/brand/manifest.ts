/** A page as it installs under a coach's name and icon: his trainees' app, and his own panel. */
import { colour, webAddress } from './brand.ts'

export interface CoachApp {
  app_name: string | null
  tagline: string | null
  name: string | null
  app_icon_url: string | null
  logo_url: string | null
  brand_color: string | null
}

const TYPES: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  svg: 'image/svg+xml',
  webp: 'image/webp',
}

const typeOf = (address: string): string =>
  TYPES[address.split('?')[0]!.split('.').pop()!.toLowerCase()] ?? 'image/png'

/** His own picture; null: the product's stays. */
export const iconOf = ({ app_icon_url, logo_url }: CoachApp): string | null =>
  webAddress(app_icon_url) ?? webAddress(logo_url)

/**
 * `page`: the address of the app. All addresses are whole ones, for a manifest in memory has no place from which
 * others could lead.
 */
function manifest(coach: CoachApp, page: string, name: string) {
  const src = iconOf(coach) ?? new URL('/icons/icon-512.png', page).href
  const icon = (sizes: string, purpose: string) => ({ src, sizes, type: typeOf(src), purpose })
  return {
    short_name: [...name].slice(0, 12).join(''),
    start_url: new URL('.', page).href,
    display: 'standalone',
    orientation: 'portrait',
    background_color: '#0a0a0a',
    theme_color: colour(coach.brand_color) ?? '#FF6B00',
    icons: [icon('192x192', 'any'), icon('512x512', 'any'), icon('512x512', 'maskable')],
  }
}

const firstOf = (...names: (string | null)[]): string =>
  names.map((name) => name?.trim()).find(Boolean) ?? 'Zorvane'

/** The trainee's app. Its scope is the whole site: signing in is part of it. */
export function manifestOf(coach: CoachApp, page: string) {
  const name = firstOf(coach.app_name, coach.tagline, coach.name)
  return {
    name,
    description: coach.tagline?.trim() || 'ליווי אימונים ותזונה אישי',
    scope: new URL('/', page).href,
    ...manifest(coach, page, name),
  }
}

export const panelName = ({ app_name, name }: CoachApp): string => firstOf(app_name, name)

/** The coach's panel, which installs beside it. */
export const panelManifestOf = (coach: CoachApp, page: string) => ({
  name: `${panelName(coach)} — מאמן`,
  scope: new URL('.', page).href,
  ...manifest(coach, page, panelName(coach)),
})

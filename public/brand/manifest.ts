/** Makes the web app manifests with a coach's name and icon: one for the trainees' app, one for the coach's panel. */
import { colour, uploadedFile } from './brand.ts'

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

/** Returns the URL of the coach's icon or logo, or null to keep the product's icon. */
export const iconOf = ({ app_icon_url, logo_url }: CoachApp): string | null =>
  uploadedFile(app_icon_url) ?? uploadedFile(logo_url)

/**
 * Returns what both manifests share. `page` is the app's URL. All URLs must be absolute: the manifest is a blob, which
 * relative URLs can't refer to.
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

/** Returns the manifest of the trainee's app. Its scope is the whole site, because it includes the sign-in page. */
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

/** Returns the manifest of the coach's panel. Its own scope lets it be installed beside the trainee's app. */
export const panelManifestOf = (coach: CoachApp, page: string) => ({
  name: `${panelName(coach)} — מאמן`,
  scope: new URL('.', page).href,
  ...manifest(coach, page, panelName(coach)),
})

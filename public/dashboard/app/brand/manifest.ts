/** The app as it installs under the name and icon of a trainee's coach. */
import { colour, webAddress } from '../../../brand/brand.ts'
import type { Coach } from '../../state.ts'

export type CoachApp = Pick<
  Coach,
  'app_name' | 'tagline' | 'name' | 'app_icon_url' | 'logo_url' | 'brand_color'
>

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
 * others could lead. The scope is the whole site: signing in is part of the app.
 */
export function manifestOf(coach: CoachApp, page: string) {
  const names = [coach.app_name, coach.tagline, coach.name].map((name) => name?.trim())
  const name = names.find(Boolean) ?? 'Zorvane'
  const src = iconOf(coach) ?? new URL('/icons/icon-512.png', page).href
  const icon = (sizes: string, purpose: string) => ({ src, sizes, type: typeOf(src), purpose })
  return {
    name,
    short_name: [...name].slice(0, 12).join(''),
    description: coach.tagline?.trim() || 'ליווי אימונים ותזונה אישי',
    start_url: new URL('.', page).href,
    scope: new URL('/', page).href,
    display: 'standalone',
    orientation: 'portrait',
    background_color: '#0a0a0a',
    theme_color: colour(coach.brand_color) ?? '#FF6B00',
    icons: [icon('192x192', 'any'), icon('512x512', 'any'), icon('512x512', 'maskable')],
  }
}

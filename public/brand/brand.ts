/**
 * The branding of this device's coach, kept for the pages that open before anybody has signed in. The trainee
 * app writes it at each launch; the splash and the sign-in page paint it on their first frame.
 */
import { isWebAddress } from '../../domain/web-address.ts'
import { remember, remembered } from '../device/memory.ts'

const KEY = 'zv_brand_cache'

export interface Brand {
  /** His app icon, else his logo. */
  icon: string | null
  /** The colour behind the icon. */
  frame: string | null
  /** The icon brings its frame along, and is shown from edge to edge. */
  full: boolean
  color: string | null
  name: string | null
}

interface CoachBranding {
  app_icon_url: string | null
  logo_url: string | null
  icon_frame_color: string | null
  brand_color: string | null
  app_name: string | null
  name: string | null
}

/** Early pages show what they are given, so nothing else gets into the record, nor out of it. */
const checked = (brand: Partial<Brand>): Brand => ({
  icon: webAddress(brand.icon),
  frame: colour(brand.frame),
  full: brand.full === true,
  color: colour(brand.color),
  name: brand.name || null,
})

export const brandOf = (coach: CoachBranding): Brand =>
  checked({
    icon: coach.app_icon_url || coach.logo_url,
    frame: coach.icon_frame_color || coach.brand_color,
    full: !!coach.app_icon_url,
    color: coach.brand_color,
    name: coach.app_name?.trim() || coach.name?.trim(),
  })

export const cacheBrandingForEarlyScreens = (coach: CoachBranding): void =>
  remember(KEY, JSON.stringify(brandOf(coach)))

/** Null: no branding, and the product's own look stays. */
export function cachedBrand(): Brand | null {
  try {
    const brand: Partial<Brand> | null = JSON.parse(remembered(KEY) ?? 'null')
    return brand && checked(brand)
  } catch {
    return null
  }
}

export const webAddress = (address: unknown): string | null => (isWebAddress(address) ? address : null)

/** As his branding screen writes it: hex, with 3 or 6 digits. */
export const colour = (value: unknown): string | null =>
  typeof value === 'string' && /^#([\da-f]{3}|[\da-f]{6})$/i.test(value) ? value : null

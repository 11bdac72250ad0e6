/**
 * Keeps the coach's branding on this device for pages that open before anybody has signed in. The trainee app saves
 * it at each launch; the splash screen and the sign-in page show it from their first frame.
 */
import { isUploadedFile } from '../../domain/uploaded-file.ts'
import { parsed, remember, remembered } from '../device/memory.ts'
import { standingOut } from './contrast.ts'

const KEY = 'zv_brand_cache'

export interface Brand {
  /** The URL of the coach's app icon, or else of the logo. */
  icon: string | null
  /** The colour behind the icon. */
  frame: string | null
  /** The icon has its own background, and is shown from edge to edge. */
  full: boolean
  /** The accent colour: the coach's, lightened if it would vanish on the dark ground. */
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

/** Drops invalid URLs and colours, both on saving and on reading: early pages show the brand without further checks. */
function checked(brand: Partial<Brand>): Brand {
  const color = colour(brand.color)
  return {
    icon: uploadedFile(brand.icon),
    frame: colour(brand.frame) ?? (color && standingOut(color)),
    full: brand.full === true,
    color: color && standingOut(color),
    name: brand.name || null,
  }
}

export const brandOf = (coach: CoachBranding): Brand =>
  checked({
    icon: coach.app_icon_url || coach.logo_url,
    frame: coach.icon_frame_color,
    full: !!coach.app_icon_url,
    color: coach.brand_color,
    name: coach.app_name?.trim() || coach.name?.trim(),
  })

export const cacheBrandingForEarlyScreens = (coach: CoachBranding): void =>
  remember(KEY, JSON.stringify(brandOf(coach)))

/** Null when there is no branding: the page then keeps the product's own look. */
export function cachedBrand(): Brand | null {
  const brand = parsed<Partial<Brand>>(remembered(KEY))
  return brand && checked(brand)
}

export const uploadedFile = (address: unknown): string | null => (isUploadedFile(address) ? address : null)

/** Returns a colour as the coach's branding screen saves it (hex with 3 or 6 digits), or null for anything else. */
export const colour = (value: unknown): string | null =>
  typeof value === 'string' && /^#([\da-f]{3}|[\da-f]{6})$/i.test(value) ? value : null

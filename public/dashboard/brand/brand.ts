/** His coach's branding: the colour of the app, and what this device's early pages show before the next sign-in. */
import { type Brand, brandOf, cacheBrandingForEarlyScreens, cachedBrand } from '../../brand/brand.ts'
import { changed } from '../../ui/draw.ts'
import { coachOnceRead } from '../coaching/coach.ts'
import { app } from '../state.ts'

export const branding = { brand: null as Brand | null }

// What this device knew last, so that the app doesn't change its colour under his eyes at each start.
wear(cachedBrand())

export async function loadCoachBranding(): Promise<void> {
  const coach = await coachOnceRead()
  if (!coach && app.clientData?.coach_email) return // he has one, who could not be read
  if (coach) cacheBrandingForEarlyScreens(coach)
  wear(coach && brandOf(coach))
  changed()
}

function wear(brand: Brand | null): void {
  branding.brand = brand
  const { style } = document.documentElement
  if (brand?.color) style.setProperty('--accent', brand.color)
  else style.removeProperty('--accent')
}

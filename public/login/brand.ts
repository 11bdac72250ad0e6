/** Applies the coach's branding before the first frame, so that the product's own never shows. */
import { cachedBrand } from '../brand/brand.ts'
import { inkOn } from '../brand/contrast.ts'
import { markOf } from '../brand/mark.ts'

const brand = cachedBrand()
const frame = brand?.frame ?? brand?.color
const tile = document.getElementById('tile')!

tile.append(markOf(brand))
if (frame) tile.style.setProperty('--accent', frame)
if (brand?.name) document.getElementById('whose')!.textContent = `${brand.name} · אזור אישי`
if (brand?.color) {
  const root = document.documentElement
  root.style.setProperty('--accent', brand.color)
  if (inkOn(brand.color) === 'dark') root.classList.add('light-accent')
}

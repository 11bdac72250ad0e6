/** The short intro: the mark appears, cracks and flies apart, and the sign-in page opens behind it. */
import { type Brand, cachedBrand } from '../brand/brand.ts'
import { markOf } from '../brand/mark.ts'
import { inAppShell } from '../device/app-shell.ts'
import { readAhead } from '../device/read-ahead.ts'
import { branchCracks, mainCracks, middleOf, type Point, shards } from './cracks.ts'

const stage = document.getElementById('stage')!

// The mark must be in the stage before `play` starts the timers whose classes animate it.
paint(cachedBrand())
play()
void readAhead('/login/')

/**
 * The frame colour falls back to the brand's colour. With an icon the mark takes the frame colour,
 * otherwise the brand's own; without a brand neither property is set.
 */
function paint(brand: Brand | null): void {
  const frame = brand?.frame ?? brand?.color
  const colour = brand?.icon ? frame : brand?.color
  if (colour) stage.style.setProperty('--mark', colour)
  if (frame) stage.style.setProperty('--crack', `color-mix(in srgb, ${frame} 50%, transparent)`)
  // The cracks come last, so in document order they lie over the shards.
  stage.append(copyOfMark('glow', brand), ...shards.map((shard) => shardOf(shard, brand)), cracks())
}

function copyOfMark(className: string, brand: Brand | null): HTMLElement {
  const copy = document.createElement('div')
  copy.className = className
  copy.append(brand?.icon ? tileOf(brand) : markOf(brand))
  return copy
}

/** Returns a copy of the whole mark, clipped to this shard. */
function shardOf(corners: Point[], brand: Brand | null): HTMLElement {
  const [x, y] = middleOf(corners)
  const shard = copyOfMark('shard', brand)
  // Slightly larger than the shard, because the joints would otherwise show before anything cracks.
  const grown = corners.map(([cx, cy]) => {
    // Moves the corner 0.8 units further from the middle, whatever its distance: at 10 units the
    // factor is 1.08, which gives 10.8.
    const by = 1 + 0.8 / Math.hypot(cx - x, cy - y)
    return `${x + (cx - x) * by}% ${y + (cy - y) * by}%`
  })
  shard.style.clipPath = `polygon(${grown})`
  // Each shard is a full-size copy, so without this it would turn about the centre of the whole
  // mark.
  shard.style.transformOrigin = `${x}% ${y}%`
  // The direction follows from where the shard's middle lies. For (60, 40) this gives 12% and
  // -20%, the axis -0.2, -0.2, 0.6 and a turn of 90deg. In the plane, the axis is at right angles
  // to the line from the centre.
  const flight = {
    '--x': `${(x - 50) * 1.2}%`,
    '--y': `${(y - 50) * 2}%`,
    '--axis': `${(y - 50) / 50}, ${(50 - x) / 50}, 0.6`,
    '--turn': `${(x - y) * 2 + 50}deg`,
    '--light': `${1 + (38 - y + (x % 9) * 3) / 110}`,
  }
  for (const [name, value] of Object.entries(flight)) shard.style.setProperty(name, value)
  return shard
}

function tileOf(brand: Brand): HTMLElement {
  const tile = document.createElement('div')
  tile.className = 'brand-tile'
  tile.append(markOf(brand))
  return tile
}

function cracks(): SVGSVGElement {
  const drawing = svg('svg', { viewBox: '0 0 100 100', class: 'cracks' })
  mainCracks.forEach((points, at) => {
    // The remainders scatter the timing but keep it the same on every visit: crack 2 starts after
    // 74 ms and takes 224. Halo and sharp line share it so that they grow together.
    const timing = { after: (at * 37) % 81, takes: 190 + ((at * 17) % 41) }
    drawing.append(line('halo', points, timing), line('sharp', points, timing))
  })
  branchCracks.forEach((points, at) => {
    // The branches start once the main cracks are well under way; the last one ends at 219 + 128 =
    // 347 ms.
    drawing.append(line('sharp branch', points, { after: 180 + at * 13, takes: 110 + at * 6 }))
  })
  return drawing
}

function line(kind: string, points: Point[], { after, takes }: { after: number; takes: number }) {
  // With a path length of 1, the same dash values in the stylesheet fit every line, long or short.
  return svg('polyline', {
    class: kind,
    points: points.join(' '),
    pathLength: '1',
    style: `transition: stroke-dashoffset ${takes}ms ease-out ${after}ms`,
  })
}

function svg<Name extends 'svg' | 'polyline'>(name: Name, attributes: Record<string, string>) {
  const element = document.createElementNS('http://www.w3.org/2000/svg', name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value)
  return element
}

/** The phone app's shell has already shown the mark, so there the sign-in page opens before it breaks. */
function play(): void {
  const isShort = inAppShell() || matchMedia('(prefers-reduced-motion: reduce)').matches
  const end = isShort ? 900 : 2450
  const steps = { shown: 100, cracked: 900, shattered: 1500, gone: isShort ? 650 : 2050 }
  for (const [step, at] of Object.entries(steps)) {
    // Steps at or after the end are skipped: the short intro ends at 900, so it is never cracked
    // or shattered and goes from shown to gone at 650.
    if (at < end) setTimeout(() => document.body.classList.add(step), at)
  }
  // `replace` keeps the intro out of the history, so Back does not play it again.
  setTimeout(() => location.replace('/login/'), end)
}

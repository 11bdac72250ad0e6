/** The page's frame: the bars, the list of trainees, and the main area with its two places. */
import { html } from 'lit-html'
import { draw } from '../../ui/draw.ts'
import { renderBottomBar } from './bottom-bar.ts'
import './frame.css'
import { renderTopBar } from './top-bar.ts'

export function drawFrame(): void {
  draw(
    'page',
    html`
    <div id="page-head"><div id="notice"></div><header id="top-bar" class="top-bar"></header></div>
    <div class="desk">
      <div id="sidebar"></div>
      <main id="main-area" class="page">
        <div id="lobby"></div>
        <div id="card" hidden></div>
      </main>
    </div>
    <div id="bottom-bar" class="only-phone"></div>`,
  )
  renderTopBar()
  renderBottomBar()
}

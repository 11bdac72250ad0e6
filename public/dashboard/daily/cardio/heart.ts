/** Shapes for the cardio clock, in a 120 × 120 box: a heart with a dial inside. */
import { svg } from 'lit-html'

export const HEART = 'M60 106C38 89 6 68 6 39A27 27 0 0 1 60 31A27 27 0 0 1 114 39C114 68 82 89 60 106Z'

/** Draws the completed part of the target around the dial, clockwise from the top. */
export const arc = (share: number) => svg`
  <circle class="rim" cx="60" cy="51" r="20" />
  ${
    share > 0
      ? svg`<circle
          cx="60" cy="51" r="20" pathLength="100" transform="rotate(-90 60 51)" stroke-dasharray=${`${share * 100} 100`}
        />`
      : ''
  }`

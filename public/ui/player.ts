/** Plays voice notes and videos in a chat. Callers must check the URL first. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { AsyncDirective, directive } from 'lit-html/async-directive.js'
import { keyed } from 'lit-html/directives/keyed.js'
import { clock } from './dates.ts'
import { pauseIcon, playIcon } from './icons.ts'

/** The voice note or video that is playing. Starting another one pauses it. */
let playing: HTMLMediaElement | undefined

function alone(event: Event): void {
  const media = event.currentTarget as HTMLMediaElement
  if (playing !== media) playing?.pause()
  playing = media
}

/**
 * A voice note loads only when it is played. Until then it shows the length that the caller knows, and no time if the
 * caller knows none.
 */
class VoiceNote extends AsyncDirective {
  #address = ''
  #at = 0
  #length = 0
  #toldLength = 0
  #isPlaying = false
  #hasFailed = false
  /** Recordings made in a browser don't state their length. To find it, the player jumps to the end and back. */
  #isMeasured = false

  render(address: string, seconds = 0): TemplateResult {
    this.#toldLength = seconds
    if (address !== this.#address) {
      this.#address = address
      this.#at = this.#length = 0
      this.#isPlaying = this.#hasFailed = this.#isMeasured = false
    }
    return this.#view()
  }

  #follow = (event: Event): void => {
    const audio = event.currentTarget as HTMLAudioElement
    if (audio.duration === Infinity && !this.#isMeasured) {
      this.#isMeasured = true
      audio.currentTime = 1e7
      return
    }
    if (this.#isMeasured && !this.#length) {
      if (!Number.isFinite(audio.duration)) return
      audio.currentTime = 0
      void audio.play()
    }
    this.#hasFailed = !!audio.error
    this.#isPlaying = !audio.paused && !audio.ended
    this.#length = audio.duration || 0
    this.#at = audio.ended ? 0 : audio.currentTime
    this.setValue(this.#view())
  }

  #press = (event: Event): void => {
    const audio = audioBeside(event)
    if (audio.error) audio.load()
    // A failure also fires the element's `error` event, which shows it to the user.
    if (audio.paused) audio.play().catch(() => {})
    else audio.pause()
  }

  #seek = (event: Event): void => {
    audioBeside(event).currentTime = Number((event.currentTarget as HTMLInputElement).value)
  }

  /** Shows the length until the note has begun, then the current position. */
  #time(): string {
    if (this.#isPlaying || this.#at) return clock(this.#at)
    const length = this.#length || this.#toldLength
    return length ? clock(length) : ''
  }

  #view(): TemplateResult {
    const follow = this.#follow
    return html`
      <div class="voice" role="group" aria-label="הודעה קולית">
        <audio
          src=${this.#address} preload="none" @play=${alone} @loadedmetadata=${follow} @durationchange=${follow}
          @playing=${follow} @pause=${follow} @timeupdate=${follow} @ended=${follow} @error=${follow}
        ></audio>
        <button type="button" class="play" aria-label=${this.#isPlaying ? 'השהה' : 'נגן'} @click=${this.#press}>
          ${this.#isPlaying ? pauseIcon : playIcon}
        </button>
        ${
          this.#hasFailed
            ? html`<small class="failed" role="alert">ההקלטה לא נטענה</small>`
            : html`
              <input
                type="range" aria-label="מקום בהקלטה" min="0" max=${this.#length || 1} step="any"
                aria-valuetext=${clock(this.#at)} ?disabled=${!this.#length} .value=${String(this.#at)}
                style=${`--part: ${this.#length ? (this.#at / this.#length) * 100 : 0}%`} @input=${this.#seek}
              >
              <small class="num">${this.#time()}</small>`
        }
      </div>`
  }
}

const audioBeside = (event: Event) =>
  (event.currentTarget as HTMLElement).parentElement!.querySelector('audio')!

export const voiceNote = directive(VoiceNote)

interface VideoPlayer {
  address: string
  label: string
  /** A label on the picture that says what the video was sent for. */
  mark?: string
}

/** Renders a video that shows its first frame until the user starts it. */
export const videoPlayer = ({ address, label, mark }: VideoPlayer): unknown =>
  keyed(
    address,
    html`
      <div class="movie">
        <video
          src=${`${address}#t=0.001`} aria-label=${label} preload="metadata" playsinline
          @play=${alone} @error=${broken}
        ></video>
        <button type="button" class="play" aria-label=${`נגן: ${label}`} @click=${begin}>${playIcon}</button>
        ${mark ? html`<span class="chip">${mark}</span>` : nothing}
        <a class="failed" href=${address} target="_blank" rel="noopener">הסרטון לא נטען כאן. פתח אותו בחלון חדש</a>
      </div>`,
  )

/** Starts the video and shows the browser's own controls. */
function begin(event: Event): void {
  const frame = (event.currentTarget as HTMLElement).parentElement!
  const video = frame.querySelector('video')!
  frame.classList.add('begun')
  video.controls = true
  video.focus()
  video.play().catch(() => {}) // the element's `error` event shows the failure
}

const broken = (event: Event): void =>
  (event.currentTarget as HTMLElement).parentElement!.classList.add('broken')

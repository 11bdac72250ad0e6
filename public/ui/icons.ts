/** Line icons for controls. Emoji inside texts stay emoji. */
import { html } from 'lit-html'

const icon = (shape: string) =>
  html`<svg class="icon-line" viewBox="0 0 24 24" aria-hidden="true"><path d=${shape} /></svg>`

export const closeIcon = icon('M6 6l12 12M18 6L6 18')
/** Not here, not allowed. */
export const noIcon = icon('M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16zM6.5 6.5l11 11')
export const checkIcon = icon('M5 12.5l4.5 4.5L19 7.5')
export const plusIcon = icon('M12 5v14M5 12h14')
export const minusIcon = icon('M5 12h14')
export const searchIcon = icon('M11 4a7 7 0 1 0 0 14 7 7 0 0 0 0-14zM20 20l-4-4')
export const moreIcon = icon('M12 5.5v.01M12 12v.01M12 18.5v.01')
export const upIcon = icon('M6 15l6-6 6 6')
export const downIcon = icon('M6 9l6 6 6-6')
/** For moving a row up or down in a list. `upIcon` and `downIcon` are for opening and closing. */
export const moveUpIcon = icon('M12 19V5M6 11l6-6 6 6')
export const moveDownIcon = icon('M12 5v14M6 13l6 6 6-6')
/** Next: points left, because Hebrew reads from right to left. */
export const onIcon = icon('M15 6l-6 6 6 6')
/** Previous: points right. */
export const beforeIcon = icon('M9 6l6 6-6 6')
/** Back: an arrow to the right. */
export const backIcon = icon('M5 12h14M13 6l6 6-6 6')
export const chatIcon = icon('M20 12a8 8 0 0 1-11.6 7.1L4 20l1-4.1A8 8 0 1 1 20 12z')
/** A telephone in a speech bubble. */
export const whatsAppIcon = icon(
  'M20 12a8 8 0 0 1-11.6 7.1L4 20l1-4.1A8 8 0 1 1 20 12zM9.6 8l1 2-1 1a5 5 0 0 0 3.4 3.4l1-1 2 1c0 1-.8 1.8-1.8 1.7A7.2 7.2 0 0 1 7.9 9.8C7.8 8.8 8.6 8 9.6 8z',
)
export const phoneIcon = icon(
  'M6 3.5h3l1.5 4.5-2 1.5a12 12 0 0 0 6 6l1.5-2 4.5 1.5v3a2 2 0 0 1-2 2A15.5 15.5 0 0 1 4 5.5a2 2 0 0 1 2-2z',
)
export const bellIcon = icon('M6 10a6 6 0 1 1 12 0c0 5 2 6.5 2 6.5H4S6 15 6 10zM10 20a2.2 2.2 0 0 0 4 0')
export const playIcon = icon('M8 5.5v13l10.5-6.5z')
export const noVideoIcon = icon('M8 5.5v13l10.5-6.5zM4 4l16 16')
export const pauseIcon = icon('M7 5.5h3.5v13H7zM13.5 5.5H17v13h-3.5z')
export const editIcon = icon('M4 20l1-4L16 5l3 3L8 19zM14 7l3 3')
export const deleteIcon = icon('M4 7h16M9 7V4h6v3M6.5 7l1 13h9l1-13M10 11v5M14 11v5')
export const cameraIcon = icon(
  'M4 8h3.5L9 5.5h6L16.5 8H20v11H4zM12 10a3.3 3.3 0 1 0 0 6.6 3.3 3.3 0 0 0 0-6.6z',
)
export const attachIcon = icon(
  'M19 11.5l-7.5 7.5a4.6 4.6 0 0 1-6.5-6.5l8-8a3 3 0 0 1 4.3 4.3l-8 8a1.5 1.5 0 0 1-2.1-2.1l7-7',
)
export const microphoneIcon = icon(
  'M12 3.5a3 3 0 0 0-3 3V12a3 3 0 0 0 6 0V6.5a3 3 0 0 0-3-3zM5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v3',
)
export const stopIcon = icon('M7 7h10v10H7z')
export const clockIcon = icon('M12 4a8 8 0 1 1 0 16 8 8 0 0 1 0-16M12 7.5V12l3 2')
export const calendarIcon = icon('M4 6h16v14H4zM4 10.5h16M8.5 3.5V7M15.5 3.5V7')

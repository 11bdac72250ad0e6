/** Line icons for controls. What the texts say with an emoji keeps its emoji. */
import { html } from 'lit-html'

const icon = (shape: string) =>
  html`<svg class="icon-line" viewBox="0 0 24 24" aria-hidden="true"><path d=${shape} /></svg>`

export const closeIcon = icon('M6 6l12 12M18 6L6 18')
export const checkIcon = icon('M5 12.5l4.5 4.5L19 7.5')
export const plusIcon = icon('M12 5v14M5 12h14')
export const minusIcon = icon('M5 12h14')
export const searchIcon = icon('M11 4a7 7 0 1 0 0 14 7 7 0 0 0 0-14zM20 20l-4-4')
export const moreIcon = icon('M12 5.5v.01M12 12v.01M12 18.5v.01')
export const upIcon = icon('M6 15l6-6 6 6')
export const downIcon = icon('M6 9l6 6 6-6')
/** One place up or down in a list; the bare points open and close. */
export const moveUpIcon = icon('M12 19V5M6 11l6-6 6 6')
export const moveDownIcon = icon('M12 5v14M6 13l6 6 6-6')
/** On, in reading direction: leftwards. */
export const onIcon = icon('M15 6l-6 6 6 6')
export const backIcon = icon('M9 6l6 6-6 6')
export const homeIcon = icon('M4 11l8-7 8 7v8a1 1 0 0 1-1 1h-4v-6H9v6H5a1 1 0 0 1-1-1z')
export const peopleIcon = icon(
  'M9 11a3.5 3.5 0 1 0 0-7 3.5 3.5 0 0 0 0 7zM2.5 20c0-3.5 2.8-6 6.5-6s6.5 2.5 6.5 6M16 4.3a3.5 3.5 0 0 1 0 6.4M18 14.5c2.2.8 3.5 2.8 3.5 5.5',
)
export const chatIcon = icon('M20 12a8 8 0 0 1-11.6 7.1L4 20l1-4.1A8 8 0 1 1 20 12z')
export const phoneIcon = icon(
  'M6 3.5h3l1.5 4.5-2 1.5a12 12 0 0 0 6 6l1.5-2 4.5 1.5v3a2 2 0 0 1-2 2A15.5 15.5 0 0 1 4 5.5a2 2 0 0 1 2-2z',
)
export const bellIcon = icon('M6 10a6 6 0 1 1 12 0c0 5 2 6.5 2 6.5H4S6 15 6 10zM10 20a2.2 2.2 0 0 0 4 0')
export const playIcon = icon('M8 5.5v13l10.5-6.5z')
export const editIcon = icon('M4 20l1-4L16 5l3 3L8 19zM14 7l3 3')
export const deleteIcon = icon('M4 7h16M9 7V4h6v3M6.5 7l1 13h9l1-13M10 11v5M14 11v5')
export const copyIcon = icon('M9 9h11v11H9zM5 15H4V4h11v1')
export const linkIcon = icon(
  'M10 14a4 4 0 0 0 6 .4l3-3a4 4 0 0 0-5.7-5.7L12 7M14 10a4 4 0 0 0-6-.4l-3 3a4 4 0 0 0 5.7 5.7L12 17',
)
export const lockIcon = icon('M6 11h12v9H6zM8.5 11V8a3.5 3.5 0 0 1 7 0v3')
export const cameraIcon = icon(
  'M4 8h3.5L9 5.5h6L16.5 8H20v11H4zM12 10a3.3 3.3 0 1 0 0 6.6 3.3 3.3 0 0 0 0-6.6z',
)
export const attachIcon = icon(
  'M19 11.5l-7.5 7.5a4.6 4.6 0 0 1-6.5-6.5l8-8a3 3 0 0 1 4.3 4.3l-8 8a1.5 1.5 0 0 1-2.1-2.1l7-7',
)
export const sendIcon = icon('M20 4L4 10.5l6.5 3L14 20zM20 4l-9.5 9.5')
export const microphoneIcon = icon(
  'M12 3.5a3 3 0 0 0-3 3V12a3 3 0 0 0 6 0V6.5a3 3 0 0 0-3-3zM5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v3',
)
export const stopIcon = icon('M7 7h10v10H7z')
export const calendarIcon = icon('M4 6h16v14H4zM4 10.5h16M8.5 3.5V7M15.5 3.5V7')
export const filterIcon = icon('M4 7h16M7 12h10M10 17h4')
export const moveIcon = icon('M9 6v.01M9 12v.01M9 18v.01M15 6v.01M15 12v.01M15 18v.01')

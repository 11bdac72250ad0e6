/** Lists the coaches whom the platform's owner recommends to self-serve trainees. */
import { html, nothing } from 'lit-html'
import { chatLink, internationalPhone } from '../../../../domain/phone.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { openSheet } from '../../../ui/sheet.ts'

/**
 * The query takes no input from `_opening`: the object only identifies one opening of the sheet,
 * so `load` and `view` must be given the same one.
 */
const recommended = reading((_opening: object) => sb.rpc('recommended_coaches'))

export function openRecommended(): void {
  // A new object for each opening, so the list is requested again each time and not shared with an
  // earlier sheet.
  const opening = {}
  // Not awaited: the sheet opens at once, and `recommended.view` draws whatever state the request
  // is in.
  void recommended.load(opening)
  openSheet({ title: 'מאמנים מומלצים' }, () => [
    recommended.view(opening, 'לא נטען', (coaches) =>
      coaches.length
        ? html`<ul class="list">${coaches.map(({ name, note, phone }) => {
            const number = internationalPhone(phone)
            return html`
              <li class="item">
                <span class="text"><b><bdi>${name}</bdi></b>${note ? html`<small><bdi>${note}</bdi></small>` : nothing}</span>
                ${number ? html`<a class="button small" href=${chatLink(number)} target="_blank" rel="noopener">📲 דבר איתו</a>` : nothing}
              </li>`
          })}</ul>`
        : html`<p class="quiet">אין המלצות כרגע.</p>`,
    ),
    html`<p class="quiet">מעבר לליווי עם מאמן הוא מסלול נפרד בתשלום מלא.</p>`,
  ])
}

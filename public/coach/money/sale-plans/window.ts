/** The window for the coach's sales, with tabs for the plans on offer, leads, and income. */
import { changed } from '../../../ui/draw.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { tabs } from '../../../ui/tabs.ts'
import { leadsTab, loadLeads } from '../leads/leads.ts'
import { loadStats, statsTab } from '../leads/stats.ts'
import { editorTab, loadPlansEditor, mayLeaveEditor } from './editor.ts'

type Tab = 'editor' | 'leads' | 'stats'

/** The tab that was open last. It is kept while the page is open. */
let tab: Tab = 'editor'

export function openPlans(first = tab): void {
  const opening = {}
  const show = (next: Tab) => {
    tab = next
    if (next === 'leads') void loadLeads(opening)
    if (next === 'stats') void loadStats(opening)
    changed()
  }
  void loadPlansEditor(opening) // only once, because it may have unsaved changes later
  show(first)
  openSheet(
    { title: '💰 מסלולי הליווי שלי', layout: 'side', mayClose: () => mayLeaveEditor(opening) },
    () => [
      tabs<Tab>({
        label: 'מסלולים',
        chosen: tab,
        choices: [
          ['editor', '✏️ עריכה'],
          ['leads', '📋 לידים'],
          ['stats', '📊 סטטיסטיקות'],
        ],
        choose: show,
      }),
      tab === 'editor'
        ? editorTab(opening)
        : tab === 'leads'
          ? leadsTab(opening)
          : statsTab(opening, () => show('leads')),
    ],
  )
}

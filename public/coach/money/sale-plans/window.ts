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
  tab = first
  const opening = {}
  const loads = { editor: loadPlansEditor, leads: loadLeads, stats: loadStats }
  const show = (next: Tab) => {
    tab = next
    if (next !== 'editor') void loads[next](opening) // the editor isn't reloaded, because it may have unsaved changes
    changed()
  }
  void loadPlansEditor(opening)
  if (tab !== 'editor') void loads[tab](opening)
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

/** The bar at the foot of a phone. */
import { draw } from '../../ui/draw.ts'
import { bottomBar } from '../../ui/nav.ts'
import { sidebarIsOpen, toggleMobileSidebar } from '../trainees/sidebar.ts'

export function renderBottomBar(): void {
  draw(
    'bottom-bar',
    bottomBar('ניווט', [{ icon: '👥', label: 'מתאמנים', current: sidebarIsOpen(), go: toggleMobileSidebar }]),
  )
}

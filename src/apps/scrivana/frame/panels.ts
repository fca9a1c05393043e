import type { ComponentType } from 'react'
import { type LazyView, lazyView } from '#core/ui/lazyView.ts'
import type { SidebarPanelId } from './places.ts'
import type { OverlayFlag } from './uiState.ts'

/** What a panel or dialog beside or over the page is given. */
export interface OverlayProps {
  /** Side panels are there only while they are open; a dialog stays from its first opening on. */
  open: boolean
  onClose: () => void
}

/**
 * A panel that a folder of `panels/` lists in its `panel.ts`:
 * `export default [{ at: 'comments', load: () => import('./CommentsPanel.tsx') }] satisfies DocumentPanel[]`.
 * `at` is a panel of the sidebar, which takes no props, or the flag by which a side panel or dialog
 * opens, which takes `OverlayProps`. `useOpenDocument()` gives it the document, and
 * `useScrivanaOverlayContext()` what else is open.
 */
export type DocumentPanel =
  | { at: SidebarPanelId; load: () => Promise<{ default: ComponentType }> }
  | { at: OverlayFlag; load: () => Promise<{ default: ComponentType<OverlayProps> }> }

const found = Object.values(
  import.meta.glob<DocumentPanel[]>('../panels/*/panel.{ts,tsx}', {
    eager: true,
    import: 'default',
  }),
).flat()

const screens = new Map(
  found.map(({ at, load }) => [at, lazyView<Partial<OverlayProps>>(load as never)]),
)

/** The panel at a place, if the app has one: buttons that lead to none are left out. */
export const panelAt = (
  at: SidebarPanelId | OverlayFlag,
): LazyView<Partial<OverlayProps>> | undefined => screens.get(at)

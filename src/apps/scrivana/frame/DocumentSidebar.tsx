import { X } from 'lucide-react'
import { Suspense } from 'react'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import type { ScrivanaDocument } from '../records/documents.ts'
import { useOpenDocument } from './openDocument.ts'
import { useScrivanaOverlayContext } from './overlayContext.ts'
import { panelAt } from './panels.ts'
import { sidebarPanelGroups } from './places.ts'

/** A contract's approvals are its own, and a template would begin another document. */
const notInRecords: readonly string[] = ['approvals', 'templates']

/** The groups with those of their panels that the app has for a document. */
export const panelsOf = ({ record_id }: Pick<ScrivanaDocument, 'record_id'>) =>
  sidebarPanelGroups
    .map((group) => ({
      ...group,
      panels: group.panels.filter(
        ({ id }) => panelAt(id) && !(record_id && notInRecords.includes(id)),
      ),
    }))
    .filter(({ panels }) => panels.length > 0)

/** The right sidebar: a rail of panels, and the one that is open. */
export function DocumentSidebar() {
  const { rightSidebarVisible, rightSidebarPanel, togglePanel } = useScrivanaOverlayContext()
  const offeredPanels = panelsOf(useOpenDocument().document)
  if (!rightSidebarVisible || offeredPanels.length === 0) return null
  const open = offeredPanels
    .flatMap(({ panels }) => panels)
    .find(({ id }) => id === rightSidebarPanel)
  const Panel = open && panelAt(open.id)
  return (
    <div className="relative flex shrink-0 border-l print:hidden">
      {open && Panel && (
        <aside
          aria-label={open.label}
          className="sidebar-panel flex w-72 flex-col bg-background max-md:absolute max-md:inset-y-0 max-md:right-full max-md:z-20 max-md:border-l max-md:shadow-popover"
        >
          <header className="flex h-10 shrink-0 items-center gap-2 border-b pr-1.5 pl-3">
            <h2 className="min-w-0 flex-1 truncate font-medium">{open.label}</h2>
            <IconButton
              icon={X}
              size="icon-sm"
              label="Close panel"
              onClick={() => togglePanel(open.id)}
            />
          </header>
          <div className="min-h-0 flex-1 overflow-y-auto p-3">
            <AppErrorBoundary key={open.id}>
              <Suspense fallback={<ListSkeleton items={4} showAvatar={false} />}>
                <Panel />
              </Suspense>
            </AppErrorBoundary>
          </div>
        </aside>
      )}
      <nav
        aria-label="Panels"
        className="flex w-11 flex-col items-center gap-0.5 overflow-y-auto border-l bg-muted/40 py-2"
      >
        {offeredPanels.map(({ label, panels }) => (
          <fieldset
            key={label}
            aria-label={label}
            className="flex flex-col gap-0.5 not-first:mt-1.5 not-first:border-t not-first:pt-2"
          >
            {panels.map(({ id, label: name, icon }) => (
              <IconButton
                key={id}
                icon={icon}
                label={name}
                side="left"
                aria-pressed={id === open?.id}
                onClick={() => togglePanel(id)}
                className="text-muted-foreground aria-pressed:bg-primary-tint aria-pressed:text-primary"
              />
            ))}
          </fieldset>
        ))}
      </nav>
    </div>
  )
}

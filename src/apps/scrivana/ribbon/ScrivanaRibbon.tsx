import type { Editor } from '@tiptap/core'
import { type ReactNode, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useOpenDocument } from '../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import { panelAt } from '../frame/panels.ts'
import { createToolbarActions } from '../frame/uiState.ts'
import type { TextStats } from '../text/useTextStats.ts'
import { DesignRibbon } from './DesignRibbon.tsx'
import { DocumentStatisticsDialog } from './DocumentStatisticsDialog.tsx'
import { DocumentStatusSelect } from './DocumentStatusSelect.tsx'
import { HomeRibbon } from './HomeRibbon.tsx'
import { InsertRibbon } from './InsertRibbon.tsx'
import { ReviewRibbon } from './ReviewRibbon.tsx'
import { SignRibbon } from './SignRibbon.tsx'
import { ToolsRibbon } from './ToolsRibbon.tsx'

const tabs = [
  { id: 'home', label: 'Home' },
  { id: 'insert', label: 'Insert' },
  { id: 'design', label: 'Design' },
  { id: 'tools', label: 'Tools' },
  { id: 'sign', label: 'Sign', panel: 'signatures' },
  { id: 'review', label: 'Review', panel: 'comments' },
] as const
type TabId = (typeof tabs)[number]['id']

/** Everything that can be done with a document, in six tabs. */
export function ScrivanaRibbon({ editor, stats }: { editor: Editor; stats: TextStats }) {
  const { document, isEditable, canEdit, changeStatus, changeSetup } = useOpenDocument()
  const ui = useScrivanaOverlayContext()
  const actions = createToolbarActions(ui)
  const [tab, setTab] = useState<TabId>('home')
  const [showsStatistics, setShowsStatistics] = useState(false)

  const choose = (next: (typeof tabs)[number]) => {
    if (next.id === tab) return
    setTab(next.id)
    if ('panel' in next && panelAt(next.panel)) actions.openSidebarPanel(next.panel)
  }
  const ribbons: Record<TabId, ReactNode> = {
    home: isEditable && <HomeRibbon editor={editor} />,
    insert: isEditable && <InsertRibbon editor={editor} actions={actions} />,
    design: (
      <DesignRibbon setup={document} canEdit={canEdit} onChange={changeSetup} actions={actions} />
    ),
    tools: <ToolsRibbon actions={actions} onWordCount={() => setShowsStatistics(true)} />,
    sign: <SignRibbon actions={actions} />,
    review: <ReviewRibbon actions={actions} />,
  }
  return (
    <div className="shrink-0 border-b bg-card print:hidden">
      <div className="flex items-center gap-2 border-b pr-2 pl-1">
        <div role="tablist" aria-label="Ribbon" className="flex min-w-0 flex-1 overflow-x-auto">
          {tabs.map((each) => (
            <button
              key={each.id}
              type="button"
              role="tab"
              aria-selected={each.id === tab}
              onClick={() => choose(each)}
              className={cn(
                'h-8 shrink-0 border-transparent border-b-2 px-3 text-muted-foreground transition-colors hover:text-foreground focus-visible:-outline-offset-2',
                each.id === tab && 'border-primary font-medium text-foreground',
              )}
            >
              {each.label}
            </button>
          ))}
        </div>
        <DocumentStatusSelect
          status={document.status}
          onStatusChange={canEdit ? changeStatus : undefined}
        />
      </div>
      <div
        role="tabpanel"
        aria-label={tabs.find(({ id }) => id === tab)?.label}
        className="flex min-h-10 flex-wrap items-center gap-1 px-2 py-1"
      >
        {ribbons[tab] || (
          <span className="px-1 text-muted-foreground">
            {canEdit ? 'This document is locked or archived.' : 'You can read this document.'}
          </span>
        )}
      </div>
      <DocumentStatisticsDialog
        {...stats}
        open={showsStatistics}
        onOpenChange={setShowsStatistics}
      />
    </div>
  )
}

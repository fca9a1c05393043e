import type { Editor } from '@tiptap/core'
import { type ReactNode, useState } from 'react'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useOpenDocument } from '../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import { panelAt } from '../frame/panels.ts'
import type { SidebarPanelId } from '../frame/places.ts'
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
  { value: 'home', label: 'Home' },
  { value: 'insert', label: 'Insert' },
  { value: 'design', label: 'Design' },
  { value: 'tools', label: 'Tools' },
  { value: 'sign', label: 'Sign' },
  { value: 'review', label: 'Review' },
] satisfies { value: TabId; label: string }[]
type TabId = 'home' | 'insert' | 'design' | 'tools' | 'sign' | 'review'
/** The panel that opens with a tab. */
const panels: Partial<Record<TabId, SidebarPanelId>> = { sign: 'signatures', review: 'comments' }

/** Everything that can be done with a document, in six tabs. */
export function ScrivanaRibbon({ editor, stats }: { editor: Editor; stats: TextStats }) {
  const { document, isEditable, canEdit, changeStatus, changeSetup } = useOpenDocument()
  const ui = useScrivanaOverlayContext()
  const actions = createToolbarActions(ui)
  const [tab, setTab] = useState<TabId>('home')
  const [showsStatistics, setShowsStatistics] = useState(false)

  const choose = (next: TabId) => {
    setTab(next)
    const panel = panels[next]
    if (panel && panelAt(panel)) actions.openSidebarPanel(panel)
  }
  const ribbons: Record<TabId, ReactNode> = {
    home: isEditable && <HomeRibbon editor={editor} />,
    insert: isEditable && <InsertRibbon editor={editor} actions={actions} />,
    design: (
      <DesignRibbon
        setup={document}
        canEdit={canEdit}
        isOfRecord={document.record_id !== null}
        onChange={changeSetup}
        actions={actions}
      />
    ),
    tools: <ToolsRibbon actions={actions} onWordCount={() => setShowsStatistics(true)} />,
    sign: <SignRibbon actions={actions} />,
    review: <ReviewRibbon actions={actions} />,
  }
  return (
    <div className="shrink-0 border-b bg-card print:hidden">
      <Tabs
        label="Ribbon"
        tabs={tabs}
        value={tab}
        onValueChange={choose}
        className="[&>:first-child]:px-3"
        end={
          !document.record_id && (
            <span className="ml-auto">
              <DocumentStatusSelect
                status={document.status}
                onStatusChange={canEdit ? changeStatus : undefined}
              />
            </span>
          )
        }
      >
        <TabPanel
          value={tab}
          tabIndex={-1}
          className="flex min-h-10 flex-wrap items-center gap-1 px-2 py-1"
        >
          {ribbons[tab] || (
            <span className="px-1 text-muted-foreground">
              {canEdit ? 'This document is locked or archived.' : 'You can read this document.'}
            </span>
          )}
        </TabPanel>
      </Tabs>
      <DocumentStatisticsDialog
        {...stats}
        open={showsStatistics}
        onOpenChange={setShowsStatistics}
      />
    </div>
  )
}

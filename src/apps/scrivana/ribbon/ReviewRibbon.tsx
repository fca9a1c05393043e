import { History, ListTree, ScrollText, Share2, SpellCheck } from 'lucide-react'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import { panelAt } from '../frame/panels.ts'
import type { ToolbarActions } from '../frame/uiState.ts'
import { ExportMenu } from './ExportMenu.tsx'
import { RibbonButton, RibbonSeparator } from './RibbonButton.tsx'

interface ReviewRibbonProps {
  actions: Pick<
    ToolbarActions,
    | 'onToggleVersionHistory'
    | 'onToggleAuditTrail'
    | 'onToggleOutline'
    | 'onToggleWritingCheck'
    | 'onShare'
  >
}

export function ReviewRibbon({ actions }: ReviewRibbonProps) {
  const { versionHistoryOpen, auditTrailOpen, outlineOpen, writingCheckOpen } =
    useScrivanaOverlayContext()
  return (
    <>
      <RibbonButton
        icon={History}
        label="Version History"
        active={versionHistoryOpen}
        onClick={actions.onToggleVersionHistory}
      />
      {panelAt('auditTrailOpen') && (
        <RibbonButton
          icon={ScrollText}
          label="Audit Trail"
          active={auditTrailOpen}
          onClick={actions.onToggleAuditTrail}
        />
      )}
      <RibbonButton
        icon={ListTree}
        label="Outline"
        active={outlineOpen}
        onClick={actions.onToggleOutline}
      />
      <RibbonButton
        icon={SpellCheck}
        label="Check Writing"
        active={writingCheckOpen}
        onClick={actions.onToggleWritingCheck}
      />
      <RibbonSeparator />
      {panelAt('shareDialogOpen') && (
        <RibbonButton icon={Share2} label="Share" onClick={actions.onShare} />
      )}
      <ExportMenu />
    </>
  )
}

import { ChartNoAxesColumn, LibraryBig, Replace, Split } from 'lucide-react'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import { panelAt } from '../frame/panels.ts'
import type { ToolbarActions } from '../frame/uiState.ts'
import { RibbonButton, RibbonSeparator } from './RibbonButton.tsx'

interface ToolsRibbonProps {
  actions: Pick<
    ToolbarActions,
    'onToggleFindReplace' | 'onToggleContentLibrary' | 'onToggleConditional'
  >
  onWordCount: () => void
}

export function ToolsRibbon({ actions, onWordCount }: ToolsRibbonProps) {
  const { findReplaceOpen, contentLibraryOpen, conditionalOpen } = useScrivanaOverlayContext()
  const hasMore = panelAt('contentLibraryOpen') || panelAt('conditionalOpen')
  return (
    <>
      <RibbonButton
        icon={Replace}
        label="Find & Replace"
        active={findReplaceOpen}
        onClick={actions.onToggleFindReplace}
      />
      <RibbonButton icon={ChartNoAxesColumn} label="Word Count" onClick={onWordCount} />
      {hasMore && <RibbonSeparator />}
      {panelAt('contentLibraryOpen') && (
        <RibbonButton
          icon={LibraryBig}
          label="Content Library"
          active={contentLibraryOpen}
          onClick={actions.onToggleContentLibrary}
        />
      )}
      {panelAt('conditionalOpen') && (
        <RibbonButton
          icon={Split}
          label="Conditional"
          active={conditionalOpen}
          onClick={actions.onToggleConditional}
        />
      )}
    </>
  )
}

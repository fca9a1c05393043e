import type { Editor } from '@tiptap/core'
import { ReceiptText, TableOfContents } from 'lucide-react'
import * as text from '#core/richText/actions.ts'
import type { ToolbarItem } from '#core/richText/kit.ts'
import { TableMenu } from '#core/richText/TableMenu.tsx'
import { TextToolbar } from '#core/richText/Toolbar.tsx'
import { pageBreak } from '../editor/documentKit.ts'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import { panelAt } from '../frame/panels.ts'
import type { ToolbarActions } from '../frame/uiState.ts'
import { RibbonButton, RibbonSeparator } from './RibbonButton.tsx'

const groups: ToolbarItem[][] = [
  [TableMenu, text.picture, text.link],
  [pageBreak, text.horizontalRule, text.codeBlock],
]

interface InsertRibbonProps {
  editor: Editor
  actions: Pick<ToolbarActions, 'onToggleTOC' | 'onTogglePricing'>
}

export function InsertRibbon({ editor, actions }: InsertRibbonProps) {
  const { tocOpen, pricingOpen } = useScrivanaOverlayContext()
  return (
    <>
      <TextToolbar editor={editor} groups={groups} />
      <RibbonSeparator />
      <RibbonButton
        icon={TableOfContents}
        label="Contents"
        active={tocOpen}
        onClick={actions.onToggleTOC}
      />
      {panelAt('pricingOpen') && (
        <RibbonButton
          icon={ReceiptText}
          label="Pricing Table"
          active={pricingOpen}
          onClick={actions.onTogglePricing}
        />
      )}
    </>
  )
}

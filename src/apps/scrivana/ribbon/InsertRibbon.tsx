import type { Editor } from '@tiptap/core'
import { ChevronDown, ReceiptText, Shapes, TableOfContents } from 'lucide-react'
import { useRef } from 'react'
import * as text from '#core/richText/actions.ts'
import { blockItems } from '#core/richText/blocks/blockItems.ts'
import type { TextAction, ToolbarItem } from '#core/richText/kit.ts'
import { TableMenu } from '#core/richText/TableMenu.tsx'
import { ActionItems, TextToolbar } from '#core/richText/Toolbar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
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
      <BlockMenu editor={editor} />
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

function BlockMenu({ editor }: { editor: Editor }) {
  const chosen = useRef<TextAction>(undefined)
  // Many blocks open with a field to type in, from which the closing menu would take the focus.
  const actions = blockItems.map((item) => ({
    ...item,
    run: () => {
      chosen.current = item
    },
  }))
  const putIn = () => {
    const item = chosen.current
    chosen.current = undefined
    if (item) {
      setTimeout(() => {
        editor.view.focus()
        item.run(editor)
      })
    }
    return !item
  }
  return (
    <DropdownMenu
      returnsFocus={putIn}
      trigger={
        <Button variant="ghost" size="sm" className="text-sm">
          <Shapes aria-hidden /> Blocks
          <ChevronDown aria-hidden className="size-3.5! text-muted-foreground" />
        </Button>
      }
    >
      <ActionItems editor={editor} actions={actions} />
    </DropdownMenu>
  )
}

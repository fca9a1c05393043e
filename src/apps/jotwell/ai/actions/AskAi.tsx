import type { Editor } from '@tiptap/core'
import { Suspense, useEffect, useState } from 'react'
import { useCommands } from '#core/ui/commands.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { askAi } from './askAiAction.ts'

const AskAiPopover = lazyView(() => import('./AskAiPopover.tsx'))

interface AskAiProps {
  editor: Editor
  pageId: string
}

/** Opens the assistant's panel where a text asks for it. */
export function AskAi({ editor, pageId }: AskAiProps) {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    const open = () => {
      setOpen(true)
      // The bar beside the passage has done its part.
      editor.view.dispatch(editor.state.tr.setMeta('bubbleMenu', 'hide'))
    }
    editor.on('askAi', open)
    return () => {
      editor.off('askAi', open)
    }
  }, [editor])
  const { label, icon, shortcut } = askAi
  useCommands([{ id: 'page.ask-ai', label, icon, shortcut, run: () => askAi.run(editor) }])
  return (
    isOpen && (
      <Suspense>
        <AskAiPopover editor={editor} pageId={pageId} onClose={() => setOpen(false)} />
      </Suspense>
    )
  )
}

import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import { ownLine } from '#core/richText/ownLine.ts'
import { ChoosePageDialog } from '../pages/ChoosePageDialog.tsx'
import type { Page } from '../pages/pageTree.ts'

interface PagePickerProps {
  editor: Editor
  /** Those that can be chosen. */
  pages: readonly Page[]
}

/** Asks which page a text should lead to, when the slash menu wants to know. */
export function PagePicker({ editor, pages }: PagePickerProps) {
  const [asked, setAsked] = useState<'pageLink' | 'pageMention'>()
  useEffect(() => {
    editor.on('choosePage', setAsked)
    return () => {
      editor.off('choosePage', setAsked)
    }
  }, [editor])

  const choose = (page: Page) => {
    if (!asked) return
    setAsked(undefined)
    const node = { type: asked, attrs: { pageId: page.id } }
    // After the dialog has given the focus back.
    setTimeout(() => {
      const writing = editor.chain().focus()
      if (asked === 'pageMention') writing.insertContent([node, { type: 'text', text: ' ' }])
      else writing.command(ownLine).insertContent(node)
      writing.run()
    })
  }
  if (!asked) return null
  return (
    <ChoosePageDialog
      title={asked === 'pageLink' ? 'Link to a page' : 'Mention a page'}
      pages={pages}
      onChoose={choose}
      onClose={() => setAsked(undefined)}
    />
  )
}

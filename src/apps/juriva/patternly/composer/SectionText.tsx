import type { Editor } from '@tiptap/core'
import { useMemo } from 'react'
import { RichText } from '#core/richText/RichText.tsx'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { emptyDocument, type RichDocument, type RichNode } from '#lib/richText/document.ts'
import { templateKit, templateViews } from './templateKit.tsx'

interface SectionTextProps {
  value: readonly RichNode[]
  onChange: (content: RichNode[]) => void
  label: string
  /** Where the text was pressed: the caret goes there. */
  pressedAt?: { left: number; top: number }
  isOpen: boolean
  onEditor: (editor: Editor) => void
}

/** The body of a section: an editor while somebody writes in it, since forty of them at once would take seconds. */
export function SectionText({
  value,
  onChange,
  label,
  pressedAt,
  isOpen,
  onEditor,
}: SectionTextProps) {
  const content = useMemo(
    (): RichDocument =>
      value.length > 0 ? { type: 'doc', content: value as RichNode[] } : emptyDocument,
    [value],
  )
  if (!isOpen) {
    return value.length > 0 ? (
      <RichText content={content} views={templateViews} />
    ) : (
      <p className="text-muted-foreground">Section body…</p>
    )
  }
  return (
    <RichTextEditor
      label={label}
      content={content}
      onUpdate={(document) => onChange(document.content ?? [])}
      kit={templateKit}
      views={templateViews}
      toolbar={false}
      placeholder="Section body…"
      isPage
      onEditorReady={(editor) => {
        onEditor(editor)
        // Whoever opened the section by its title is writing there.
        if (document.activeElement instanceof HTMLInputElement) return
        const at = pressedAt && editor.view.posAtCoords(pressedAt)?.pos
        editor.commands.focus(at ?? 'end', { scrollIntoView: false })
      }}
    />
  )
}

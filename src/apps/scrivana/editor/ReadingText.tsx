import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import type { RichDocument } from '#lib/richText/document.ts'
import { documentKit } from './documentKit.ts'

/** A document's text to be read only, with every block as the editor shows it. */
export const ReadingText = ({ content, label }: { content: RichDocument; label: string }) => (
  <RichTextEditor
    isPage
    kit={documentKit}
    toolbar={false}
    editable={false}
    content={content}
    label={label}
  />
)

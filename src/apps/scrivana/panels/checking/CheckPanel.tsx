import WritingCheck from '#core/writing/WritingCheck.tsx'
import { useOpenDocument } from '../../frame/openDocument.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { SidePanel } from '../../frame/SidePanel.tsx'

/** What there is to mend in the document, beside its page. */
export default function CheckPanel({ onClose }: OverlayProps) {
  const { editor, isEditable } = useOpenDocument()
  return (
    <SidePanel title="Writing check" onClose={onClose} className="w-80">
      {editor && isEditable ? (
        <WritingCheck editor={editor} />
      ) : (
        <p className="p-1 text-muted-foreground">
          The text can be checked while it can be written in.
        </p>
      )}
    </SidePanel>
  )
}

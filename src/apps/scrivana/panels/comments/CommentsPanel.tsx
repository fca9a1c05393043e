import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import { DocumentCommentsPanel } from './DocumentCommentsPanel.tsx'

export default function CommentsPanel() {
  const { document, editor } = useOpenDocument()
  const { togglePanel } = useScrivanaOverlayContext()
  return (
    <DocumentCommentsPanel
      embedded
      open
      documentId={document.id}
      editor={editor}
      onClose={() => togglePanel('comments')}
    />
  )
}

import type { Editor } from '@tiptap/core'
import { useMemo, useState } from 'react'
import type { StoredText } from '#core/richText/keeping/keepText.ts'
import { usePresence } from '#core/talk/presence.ts'
import { ViewerAvatarStack } from '#core/talk/ViewerAvatarStack.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import type { Variables } from '#lib/richText/fillIn.ts'
import { DocumentOverlays, SideOverlays } from '../frame/DocumentOverlays.tsx'
import { DocumentSidebar } from '../frame/DocumentSidebar.tsx'
import { type OpenDocument, OpenDocumentProvider } from '../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import type { DocumentStatus } from '../records/documentStatuses.ts'
import {
  logDocumentActivity,
  type ScrivanaDocument,
  titleOf,
  updateDocuments,
} from '../records/documents.ts'
import { keeperOf } from '../records/documentText.ts'
import { changeVariables } from '../records/variables.ts'
import { keepVersion } from '../records/versions.ts'
import { DocumentBar } from './DocumentBar.tsx'
import { DocumentCanvas } from './DocumentCanvas.tsx'
import { useTitle } from './useTitle.ts'

interface DocumentEditorProps {
  document: ScrivanaDocument
  text: StoredText
  userId: string
}

const facts = {}

/** One open document: its page and everything around it. Another document needs another `key`. */
export function DocumentEditor({ document, text, userId }: DocumentEditorProps) {
  const { currentWorkspace } = useWorkspace()
  const ui = useScrivanaOverlayContext()
  const [keeper] = useState(() => keeperOf(document, text, userId))
  const [editor, setEditor] = useState<Editor>()
  const { people } = usePresence('scrivana-presence-', document.id, facts)
  const title = useTitle(titleOf(document), (next) =>
    updateDocuments([document], { title: next }, { failure: false }),
  )
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const isEditable = canEdit && !document.is_locked && !document.is_archived && !ui.readingMode

  const save = async () => {
    await Promise.all([keeper.flush(), title.flush()])
  }
  useCommands([{ id: 'document.save', label: 'Save document', shortcut: '⌘S', run: save }])

  const open = useMemo<OpenDocument>(
    () => ({
      document,
      editor,
      isEditable,
      content: keeper.content,
      flush: keeper.flush,
      variables: document.variables as Variables,
      changeVariables: (next) => changeVariables(document, next),
      async changeStatus(status: DocumentStatus) {
        const details = { from: document.status, to: status }
        await updateDocuments([document], { status })
        logDocumentActivity({ documentId: document.id, action: 'status_changed', details })
      },
      async replaceText(content, reason) {
        await keepVersion(document.id, keeper.content(), reason)
        editor?.commands.setContent(content)
        await keeper.flush()
      },
    }),
    [document, editor, isEditable, keeper],
  )

  return (
    <OpenDocumentProvider value={open}>
      <div className="flex h-full min-h-0 flex-col">
        <DocumentBar title={title} keeper={keeper} canEdit={canEdit} onSave={save}>
          <ViewerAvatarStack viewers={people} currentUserId={userId} size="sm" />
        </DocumentBar>
        <div className="flex min-h-0 flex-1">
          <DocumentCanvas keeper={keeper} onEditorReady={setEditor} />
          <SideOverlays />
          <DocumentSidebar />
        </div>
      </div>
      <DocumentOverlays />
    </OpenDocumentProvider>
  )
}

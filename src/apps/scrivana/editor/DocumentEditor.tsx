import type { Editor } from '@tiptap/core'
import { type ComponentType, type ReactNode, useMemo, useState } from 'react'
import { changeTo } from '#core/richText/keeping/changes.ts'
import type { StoredText } from '#core/richText/keeping/keepText.ts'
import { usePresence } from '#core/talk/presence.ts'
import { ViewerAvatarStack } from '#core/talk/ViewerAvatarStack.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { useMayHire } from '#core/workspaces/useMayHire.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { documentValues } from '#lib/documents/recipientVariables.ts'
import type { Variables } from '#lib/richText/fillIn.ts'
import { DocumentOverlays, SideOverlays } from '../frame/DocumentOverlays.tsx'
import { DocumentSidebar } from '../frame/DocumentSidebar.tsx'
import { type OpenDocument, OpenDocumentProvider } from '../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import { useAskedApproval } from '../panels/approvals/useAskedApproval.ts'
import { useDocumentRecipients } from '../panels/signing/useDocumentRecipients.ts'
import { type DocumentBranding, useDocumentBranding } from '../records/branding.ts'
import type { DocumentStatus } from '../records/documentStatuses.ts'
import { type ScrivanaDocument, untitled, updateDocuments } from '../records/documents.ts'
import { keeperOf } from '../records/documentText.ts'
import { changeVariables } from '../records/variables.ts'
import { keepVersion } from '../records/versions.ts'
import { ExportMenu } from '../ribbon/ExportMenu.tsx'
import { ScrivanaRibbon } from '../ribbon/ScrivanaRibbon.tsx'
import { documentPaper } from '../text/documentPaper.ts'
import { useTextStats } from '../text/useTextStats.ts'
import { DocumentBar } from './DocumentBar.tsx'
import { DocumentCanvas } from './DocumentCanvas.tsx'
import { pageGap, pageGeometry } from './pageGeometry.ts'
import { usePages } from './pages/usePages.ts'
import { StatusBar } from './StatusBar.tsx'
import { useTitle } from './useTitle.ts'
import { useVersionAutosave } from './useVersionAutosave.ts'

interface DocumentEditorProps {
  document: ScrivanaDocument
  text: StoredText
  userId: string
  /** For the text of another app's record, which has its own heading and way back. */
  record?: RecordFrame
}

export interface RecordFrame {
  /** How the app has its papers look, in place of their writer's own looks. */
  branding?: Partial<DocumentBranding>
  /** The names of what the record fills in. */
  given: readonly string[]
  /** The app's own buttons, such as one that puts in a clause. */
  tools?: (editor: Editor) => ReactNode
  /** Lays the text on the pages that its PDF will have, each of which this draws below the text. */
  Page?: ComponentType<PageFrameProps>
  /** Told how many pages these are. */
  onPageCount?: (count: number) => void
}

export interface PageFrameProps {
  pageNumber: number
  totalPages: number
  /** In pixels, as its margin is. */
  width: number
  height: number
  margin: number
  /** The cursor is on it. */
  isActive: boolean
  header?: string
  footer?: string
}

const facts = {}

/** One open document: its page and everything around it. Another document needs another `key`. */
export function DocumentEditor({ document, text, userId, record }: DocumentEditorProps) {
  const { currentWorkspace } = useWorkspace()
  const ui = useScrivanaOverlayContext()
  const [keeper] = useState(() => keeperOf(document, text, userId))
  const [editor, setEditor] = useState<Editor>()
  const { people } = usePresence('scrivana-presence-', document.id, facts)
  const title = useTitle(document.id, userId, document.title ?? untitled, (next) =>
    updateDocuments([document], { title: next }, { failure: false }),
  )
  useAskedApproval(document.id, userId)
  const { branding: own } = useDocumentBranding(userId)
  const branding = useMemo(() => ({ ...own, ...record?.branding }), [own, record?.branding])
  const { recipients } = useDocumentRecipients(document.id)
  const stats = useTextStats(editor)
  const variables = useMemo(
    () => documentValues(document.variables as Variables, recipients),
    [document.variables, recipients],
  )
  const mayHire = useMayHire()
  const canEdit = reaches(currentWorkspace?.role, 'editor') || (document.is_personal && mayHire)
  useVersionAutosave(document.id, canEdit ? editor : undefined, keeper.content)
  const isEditable = canEdit && !document.is_locked && !document.is_archived && !ui.readingMode

  /** Nothing but the page. */
  const isCalm = ui.focusMode || ui.readingMode

  const isPaged = Boolean(record?.Page)
  const pages = usePages(editor, isPaged, {
    paper: (content, placeOf) => documentPaper({ document, content, variables, branding, placeOf }),
    content: keeper.content,
    room: { height: pageGeometry(document).height, gap: pageGap },
    onCount: record?.onPageCount,
    look: JSON.stringify([document.page_size, document.margin_size, variables, branding]),
  })

  const save = async () => {
    await Promise.all([keeper.flush(), title.flush()])
  }
  useCommands([{ id: 'document.save', label: 'Save document', shortcut: '⌘S', run: save }])

  const open = useMemo<OpenDocument>(
    () => ({
      document,
      editor,
      canEdit,
      isEditable,
      content: keeper.content,
      flush: keeper.flush,
      variables: document.variables as Variables,
      given: record?.given ?? [],
      values: variables,
      changeVariables: (next) => changeVariables(document, next),
      changeSetup: (setup) => updateDocuments([document], setup),
      branding,
      paper: () => documentPaper({ document, content: keeper.content(), variables, branding }),
      changeStatus: (status: DocumentStatus) => updateDocuments([document], { status }),
      async replaceText(content, reason) {
        await keepVersion(document.id, keeper.content(), reason)
        if (editor) changeTo(editor, content)
        await keeper.flush()
      },
    }),
    [document, editor, canEdit, isEditable, keeper, branding, variables, record?.given],
  )

  return (
    <OpenDocumentProvider value={open}>
      <div className="flex h-full min-h-0 flex-col">
        <DocumentBar
          title={title}
          keeper={keeper}
          canEdit={canEdit}
          isOfRecord={Boolean(record)}
          onSave={save}
        >
          {editor && isEditable && record?.tools?.(editor)}
          <ViewerAvatarStack viewers={people} currentUserId={userId} size="sm" />
          <ExportMenu />
        </DocumentBar>
        {editor && !isCalm && <ScrivanaRibbon editor={editor} stats={stats} />}
        <div className="document-desk relative flex min-h-0 flex-1">
          <DocumentCanvas
            keeper={keeper}
            onEditorReady={setEditor}
            Page={record?.Page}
            pages={pages}
          />
          {!isCalm && (
            <>
              <SideOverlays />
              <DocumentSidebar />
            </>
          )}
        </div>
        <StatusBar {...stats} pages={isPaged ? pages : undefined} />
      </div>
      <DocumentOverlays />
    </OpenDocumentProvider>
  )
}

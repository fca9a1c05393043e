import type { Editor } from '@tiptap/core'
import { SpellCheck } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import type { StoredText } from '#core/richText/keeping/keepText.ts'
import { usePresence } from '#core/talk/presence.ts'
import { ViewerAvatarStack } from '#core/talk/ViewerAvatarStack.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { AskAi } from '../ai/actions/AskAi.tsx'
import { RemovedTables } from '../databases/RemovedTables.tsx'
import { RowPageProperties } from '../databases/row/RowPageProperties.tsx'
import { CommentsPanel } from './comments/CommentsPanel.tsx'
import { offerEditor } from './openEditor.ts'
import { PageBar } from './PageBar.tsx'
import { PageCheck } from './PageCheck.tsx'
import { PageColumn } from './PageColumn.tsx'
import { PageHeader } from './PageHeader.tsx'
import { PageText } from './PageText.tsx'
import { keeperOf } from './pageText.ts'
import type { Page } from './pageTree.ts'
import { BacklinksSection } from './references/BacklinksSection.tsx'
import { useJotwell } from './useJotwell.ts'
import { usePageMetaAutosave } from './usePageMetaAutosave.ts'
import { useRecentArrivals } from './useRecentArrivals.ts'

interface PageEditorProps {
  page: Page
  text: StoredText
  userId: string
}

const facts = {}

/** Puts the caret into the text at once: the `focus` command waits for a frame, and the next letter doesn't. */
function begin(editor: Editor) {
  // Above a table or picture there is no line to write on yet.
  if (editor.state.doc.firstChild?.isAtom) editor.commands.insertContentAt(0, { type: 'paragraph' })
  editor.commands.setTextSelection(0)
  editor.view.focus()
}

/** One open page: its header, its text, and what others say about it. Another page needs another `key`. */
export function PageEditor({ page, text, userId }: PageEditorProps) {
  const { tree, canEdit, open, workspaceId } = useJotwell()
  const meta = usePageMetaAutosave(page.id, page, workspaceId)
  const [keeper] = useState(() => keeperOf(page, text, userId))
  const [editor, setEditor] = useState<Editor>()
  const [isChecking, setChecking] = useState(false)
  const [comments, setComments] = useState<{ passage?: string }>()
  const { people } = usePresence('jotwell-presence-', page.id, facts)
  const arrivals = useRecentArrivals(people)
  const isEditable = canEdit && !page.archived_at

  const { manualSave } = meta
  const save = useCallback(async () => {
    await Promise.all([keeper.flush(), manualSave()])
  }, [keeper, manualSave])
  const openComments = () => {
    const { from = 0, to = 0 } = editor?.state.selection ?? {}
    setComments({ passage: editor?.state.doc.textBetween(from, to, ' ').trim() || undefined })
  }
  useCommands([
    { id: 'page.save', label: 'Save page', shortcut: '⌘S', available: isEditable, run: save },
    { id: 'page.comment', label: 'Comment on page', shortcut: '⌘⇧M', run: openComments },
    {
      id: 'page.check',
      label: 'Check writing',
      available: isEditable,
      run: () => setChecking(true),
    },
  ])
  useEffect(
    () => (editor ? offerEditor({ pageId: page.id, editor, isEditable }) : undefined),
    [editor, page.id, isEditable],
  )
  const isAwaited = useRef(false)
  const enterText = () => {
    if (editor) begin(editor)
    else isAwaited.current = true
  }
  useEffect(() => {
    // What was just made has no name yet.
    if (isEditable && page.title === 'Untitled' && !text.document) {
      document.querySelector<HTMLTextAreaElement>('[data-page-title]')?.focus()
    }
  }, [isEditable, page.title, text.document])

  return (
    <div className="@container flex min-h-full flex-col">
      <PageBar
        page={page}
        keeper={keeper}
        metaSaveStatus={meta.metaSaveStatus}
        onSave={save}
        onComment={openComments}
        editor={editor}
      >
        <ViewerAvatarStack viewers={people} currentUserId={userId} arrivals={arrivals} size="sm" />
        {isEditable && (
          <IconButton
            icon={SpellCheck}
            size="icon-sm"
            label="Check writing"
            aria-pressed={isChecking}
            disabled={!editor}
            onClick={() => setChecking((isOpen) => !isOpen)}
          />
        )}
      </PageBar>
      <div className="flex flex-1">
        <div className="flex min-w-0 flex-1 flex-col">
          <PageHeader page={page} meta={meta} isEditable={isEditable} onDone={enterText} />
          <PageColumn>
            {page.is_database_row && <RowPageProperties pageId={page.id} canEdit={isEditable} />}
            <PageText
              page={page}
              pages={tree.pages}
              keeper={keeper}
              isEditable={isEditable}
              flushMeta={manualSave}
              onEditor={(ready) => {
                setEditor(ready)
                if (isAwaited.current) begin(ready)
              }}
            />
            {editor && isEditable && <AskAi editor={editor} pageId={page.id} />}
            {editor && isEditable && (
              <RemovedTables pageId={page.id} revision={page.content_revision} editor={editor} />
            )}
            <BacklinksSection pageId={page.id} onOpenPage={open} />
          </PageColumn>
        </div>
        {editor && isEditable && isChecking && (
          <PageCheck editor={editor} onClose={() => setChecking(false)} />
        )}
      </div>
      <CommentsPanel
        pageId={page.id}
        open={comments !== undefined}
        onOpenChange={() => setComments(undefined)}
        highlightedText={comments?.passage}
        onHighlightConsumed={() => setComments({})}
      />
    </div>
  )
}

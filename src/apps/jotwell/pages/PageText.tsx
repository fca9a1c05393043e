import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import { mediaStore } from '#core/richText/blocks/media/uploads.ts'
import { changeTo } from '#core/richText/keeping/changes.ts'
import type { TextKeeper } from '#core/richText/keeping/keepText.ts'
import { useEditorShortcuts } from '#core/richText/keys/useEditorShortcuts.ts'
import { ownLine } from '#core/richText/ownLine.ts'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { createDatabase } from '../databases/createDatabase.ts'
import { placeTables } from '../databases/placeTables.ts'
import { mentionsOf } from '../editor/mentions.ts'
import { notesKit } from '../editor/notesKit.ts'
import { noteViews } from '../editor/noteViews.tsx'
import { PagePicker } from '../editor/PagePicker.tsx'
import { suggestionsFor, useSuggestions } from '../editor/suggestions.ts'
import { answerRequests } from './liveDocument.ts'
import type { Page } from './pageTree.ts'
import { usePageTree } from './usePageTree.ts'

interface PageTextProps {
  page: Page
  pages: readonly Page[]
  keeper: TextKeeper
  isEditable: boolean
  /** Stores what else is typed on the page. */
  flushMeta: () => Promise<void>
  onEditor: (editor: Editor) => void
}

/** The document of an open page. Another page needs another `key`. */
export function PageText({ page, pages, keeper, isEditable, flushMeta, onEditor }: PageTextProps) {
  const [content] = useState(keeper.content)
  const [editor, setEditor] = useState<Editor>()
  const [files] = useState(() => mediaStore(page.workspace_id))

  useEffect(() => (editor ? keeper.follow(editor) : undefined), [editor, keeper])
  useEffect(() => {
    keeper.catchUp(page.content_revision).catch(() => {
      // The next change of the page, or the next save, brings it in.
    })
  }, [keeper, page.content_revision])
  useEffect(
    () =>
      editor &&
      answerRequests(page.id, {
        flush: async () => {
          await Promise.all([keeper.flush(), flushMeta()])
        },
        read: keeper.content,
        replace: (document) => changeTo(editor, document),
      }),
    [editor, page.id, keeper, flushMeta],
  )

  useEffect(() => (editor ? placeTables(editor, page.id) : undefined), [editor, page.id])

  const { custom: shortcuts } = useEditorShortcuts()
  const { isOn: wantsSuggestions } = useSuggestions()
  const { id, workspace_id } = page
  useEffect(() => {
    if (!editor) return
    editor.storage.ghostCompletion.requestSuggestion = wantsSuggestions
      ? suggestionsFor({ id, workspace_id })
      : undefined
  }, [editor, wantsSuggestions, id, workspace_id])

  const { createPage } = usePageTree(workspace_id)
  useEffect(() => {
    if (!editor) return
    editor.storage.slashMenu.mentions = (typed, isLink) =>
      mentionsOf(pages, typed, isLink ? (title) => createPage(title, id) : undefined)
  }, [editor, pages, id, createPage])

  useEffect(() => {
    if (!editor) return
    const add = async () => {
      const database = await createDatabase(page.id)
      if (!database || editor.isDestroyed) return
      const node = { type: 'inlineDatabase', attrs: { databaseId: database.id } }
      editor
        .chain()
        .command(ownLine)
        .insertContent([node, { type: 'paragraph' }])
        .run()
    }
    editor.on('addDatabase', add)
    return () => {
      editor.off('addDatabase', add)
    }
  }, [editor, page.id])

  return (
    <>
      <RichTextEditor
        isPage
        kit={notesKit}
        views={noteViews}
        {...files}
        toolbar={false}
        content={content}
        enableDragHandles
        shortcuts={shortcuts}
        editable={isEditable}
        label="Page text"
        placeholder={isEditable ? 'Write, or press / for headings, lists and more…' : ''}
        onEditorReady={(ready) => {
          setEditor(ready)
          onEditor(ready)
        }}
        className="flex-1"
      />
      {editor && <PagePicker editor={editor} pages={pages.filter((each) => each.id !== id)} />}
    </>
  )
}

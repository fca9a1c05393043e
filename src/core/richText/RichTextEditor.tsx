import { type Editor, getSchema } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, NodeSelection } from '@tiptap/pm/state'
import { useEditor } from '@tiptap/react'
import { useEffect, useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { emptyDocument, type RichDocument } from '#lib/richText/document.ts'
import { extensionsOf } from './extensions.ts'
import { fitsSchema } from './fitsSchema.ts'
import type { ShortcutMap } from './keys/shortcuts.ts'
import { UserKeysContext } from './keys/userKeys.ts'
import type { TextKit, ToolbarItem } from './kit.ts'
import type { AddFile, AddPicture } from './pictures.ts'
import { longText, type NodeViews, RichText } from './RichText.tsx'
import { useReports } from './reports.ts'
import type { FieldTemplate } from './signing/formFieldDrop.ts'
import { WritingArea } from './WritingArea.tsx'

export interface RichTextEditorProps {
  /**
   * Another document replaces the text; the one that was just reported leaves it as it is. Give the
   * editor of each record a `key`, so that the last words typed reach the right one.
   */
  content: RichDocument | null | undefined
  /** Receives the document at each pause in writing, and at once when the text is left. */
  onUpdate?: (document: RichDocument) => void
  /** What is written here, for people who can't see it: "Agreement text". */
  label: string
  editable?: boolean
  placeholder?: string
  autofocus?: boolean
  /** Receives the editor once it exists, to insert into the text or to search it. */
  onEditorReady?: (editor: Editor) => void
  /** What the app adds to its texts or leaves out. */
  kit?: TextKit
  /** How the app's own nodes look where a text can only be read. */
  views?: NodeViews
  /** Other groups than the usual ones, or false for none. */
  toolbar?: readonly (readonly ToolbarItem[])[] | false
  /** Without a toolbar, one floats over selected text, unless this is set. */
  hideBubbleToolbar?: boolean
  /** A handle beside each block, to move it and for its menu. The text needs room at its left. */
  enableDragHandles?: boolean
  /** Receives a signing field that was dropped into the text, for the host to place it. */
  onFormFieldDrop?: (position: number, field: FieldTemplate) => void
  /** The keys that the writer has changed: `useEditorShortcuts().custom`. */
  shortcuts?: ShortcutMap
  /** Keeps a picture that was pasted, dropped or chosen. Texts without this take none. */
  addPicture?: AddPicture
  /** Keeps any other file that was pasted or dropped. */
  addFile?: AddFile
  /** Without a frame of its own, for a text that is the page. */
  isPage?: boolean
  className?: string
}

const usualKeys: ShortcutMap = {}
const usualKit: TextKit = {}
const known = new WeakMap<TextKit, ReturnType<typeof read>>()

function read(kit: TextKit) {
  const extensions = extensionsOf(kit)
  return { extensions, schema: getSchema(extensions) }
}

/** What a kit's texts can hold and do, worked out once for all of them. */
function setUp(kit = usualKit) {
  const found = known.get(kit) ?? read(kit)
  known.set(kit, found)
  return found
}

/** For everything that people write at length: letters, agreements, notes, descriptions. */
export function RichTextEditor({ content, kit, views, ...props }: RichTextEditorProps) {
  const { extensions, schema } = setUp(kit)
  const document = content ?? emptyDocument
  const fits = useMemo(() => fitsSchema(document, schema), [document, schema])
  if (!fits) {
    return (
      <div className={cn('space-y-3', props.className)}>
        <Notice tone="warning" title="This text can only be read here">
          It has parts that this editor doesn’t know. Editing would lose them.
        </Notice>
        <RichText content={document} views={views} />
      </div>
    )
  }
  return (
    <UserKeysContext value={props.shortcuts ?? usualKeys}>
      <LiveText {...props} kit={kit} views={views} content={document} extensions={extensions} />
    </UserKeysContext>
  )
}

const isEmpty = (doc: Node) =>
  doc.childCount === 1 &&
  doc.firstChild?.type.name === 'paragraph' &&
  doc.firstChild.content.size === 0

/** A text that begins with a picture or table opens with that selected, and the next key would replace it. */
function leaveFirstBlock({ state, view }: Editor) {
  if (!(state.selection instanceof NodeSelection)) return
  view.dispatch(state.tr.setSelection(new GapCursor(state.doc.resolve(0))))
}

interface LiveTextProps extends Omit<RichTextEditorProps, 'content'> {
  content: RichDocument
  extensions: ReturnType<typeof extensionsOf>
}

function LiveText({
  content,
  extensions,
  onUpdate,
  label,
  editable = true,
  placeholder = '',
  autofocus = false,
  onEditorReady,
  ...props
}: LiveTextProps) {
  const editorProps = useMemo(
    () => ({
      attributes: ({ doc }: EditorState) => ({
        class: doc.childCount > longText ? 'rich-text long-text' : 'rich-text',
        'aria-label': label,
        'aria-multiline': 'true',
        ...(isEmpty(doc) && { 'data-placeholder': placeholder }),
      }),
    }),
    [label, placeholder],
  )
  const editor = useEditor(
    {
      extensions,
      content,
      editable,
      autofocus,
      // One made while React still draws may be gone before it is shown.
      immediatelyRender: false,
      enableContentCheck: true,
      editorProps,
      onCreate: ({ editor: created }) => {
        leaveFirstBlock(created)
        onEditorReady?.(created)
      },
    },
    [extensions],
  )
  // The library only looks at it when it makes an editor, and a lock has to close an open one.
  useEffect(() => editor?.setEditable(editable, false), [editor, editable])
  useReports(editor, content, onUpdate)
  return <WritingArea {...props} editor={editor} editable={editable} content={content} />
}

import type { Editor } from '@tiptap/core'
import { EditorContent, useEditorState } from '@tiptap/react'
import { BubbleMenu, type BubbleMenuProps } from '@tiptap/react/menus'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { matchesShortcut } from '#core/ui/commands.ts'
import { popupClass } from '#core/ui/popupClass.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import * as actions from './actions.ts'
import { FindBar } from './FindBar.tsx'
import { BlockHandle } from './handle/BlockHandle.tsx'
import { useUserKeys } from './keys/userKeys.ts'
import type { ToolbarItem } from './kit.ts'
import { LinkPanel } from './LinkPanel.tsx'
import type { Panel } from './panels.ts'
import { insertPictures } from './pictures.ts'
import { type NodeViews, RichText } from './RichText.tsx'
import type { RichTextEditorProps } from './RichTextEditor.tsx'
import { SlashMenu } from './SlashMenu.tsx'
import { TableMenu } from './TableMenu.tsx'
import { Alignment, BlockStyle, TextToolbar } from './Toolbar.tsx'

const marks = [actions.bold, actions.italic, actions.underline, actions.strike, actions.link]
const lists = [actions.bulletList, actions.orderedList, actions.taskList, actions.quote]
const usualToolbar = (takesPictures: boolean): ToolbarItem[][] => [
  [actions.undo, actions.redo],
  [BlockStyle],
  marks,
  lists,
  [Alignment, TableMenu, ...(takesPictures ? [actions.picture] : [])],
]
const frame =
  'overflow-clip rounded-md border border-input bg-field [--text-padding:0.75rem_1rem] has-[.ProseMirror:focus]:border-ring has-[.ProseMirror:focus]:outline-1 has-[.ProseMirror:focus]:outline-ring'
const bubbleToolbar = [[actions.heading1, actions.heading2, actions.heading3], marks, lists]

type Look = Pick<
  RichTextEditorProps,
  'kit' | 'toolbar' | 'hideBubbleToolbar' | 'addPicture' | 'addFile' | 'isPage' | 'className'
>

/** What can be done with its blocks and fields. */
type Handling = Pick<RichTextEditorProps, 'enableDragHandles' | 'onFormFieldDrop'>

interface WritingAreaProps extends Look, Handling {
  editor: Editor | null
  editable: boolean
  /** Shown until the editor is there, so that nothing jumps. */
  content: RichDocument
  views?: NodeViews
}

/** More than any screen holds. */
const firstBlocks = 60

/** The text with all that stands around it. */
export function WritingArea({ editor, content, views, ...props }: WritingAreaProps) {
  if (editor) return <Workbench {...props} editor={editor} />
  const { editable, toolbar, isPage, className } = props
  const beginning = { ...content, content: content.content?.slice(0, firstBlocks) }
  return (
    <div className={cn('min-w-0', !isPage && frame, className)}>
      {editable && toolbar !== false && <div className="h-9.25 border-b" />}
      <RichText content={beginning} views={views} className="p-(--text-padding)" />
    </div>
  )
}

/** A selected picture or other block has tools of its own. */
const hasText: BubbleMenuProps['shouldShow'] = ({ editor, element, view, state, from, to }) =>
  editor.isEditable &&
  (view.hasFocus() || element.contains(document.activeElement)) &&
  state.doc.textBetween(from, to) !== ''

/** Only there while something is selected: each of its buttons follows every change of the text. */
function BubbleTools({ editor, groups }: { editor: Editor; groups: ToolbarItem[][] }) {
  const isNeeded = useEditorState({ editor, selector: () => !editor.state.selection.empty })
  return isNeeded && <TextToolbar editor={editor} groups={groups} className="flex-nowrap" />
}

interface WorkbenchProps extends Look {
  editor: Editor
  editable: boolean
  enableDragHandles?: Handling['enableDragHandles']
  onFormFieldDrop?: Handling['onFormFieldDrop']
}

function Workbench({
  enableDragHandles,
  onFormFieldDrop,
  editor,
  editable,
  kit,
  toolbar,
  hideBubbleToolbar,
  addPicture,
  addFile,
  isPage,
  className,
}: WorkbenchProps) {
  useEffect(() => {
    Object.assign(editor.storage.pictures, { add: addPicture, addFile })
  }, [editor, addPicture, addFile])

  const [panel, setPanel] = useState<Panel>()
  useUserKeys(editor)
  useEffect(() => {
    editor.storage.formFieldDrop.take = onFormFieldDrop
  }, [editor, onFormFieldDrop])
  const box = useRef<HTMLDivElement>(null)
  const files = useRef<HTMLInputElement>(null)
  useEffect(() => {
    const open = (asked: Panel) => (asked === 'picture' ? files.current?.click() : setPanel(asked))
    editor.on('openPanel', open)
    return () => {
      editor.off('openPanel', open)
    }
  }, [editor])
  const followKeys = (event: KeyboardEvent) => {
    const pressed = (keys: string) => matchesShortcut(event.nativeEvent, keys)
    if (event.defaultPrevented) return
    if (pressed('⌘F')) setPanel('find')
    else if (pressed('⌘K') && editable && 'link' in editor.schema.marks) setPanel('link')
    else if (event.altKey && event.key === 'F10') {
      box.current?.querySelector<HTMLElement>('[role=toolbar] button')?.focus()
    } else return
    event.preventDefault()
  }

  const groups = toolbar ?? usualToolbar(addPicture !== undefined)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only follows keys pressed in the text.
    <div
      ref={box}
      onKeyDown={followKeys}
      className={cn('relative flex min-w-0 flex-col', !isPage && frame, className)}
    >
      {editable && groups && (
        <TextToolbar
          editor={editor}
          groups={[...groups, ...(kit?.toolbarItems ?? [])]}
          className="sticky top-0 z-10 border-b bg-inherit p-1"
        />
      )}
      {editable && !groups && !hideBubbleToolbar && (
        <BubbleMenu
          editor={editor}
          pluginKey="bubbleMenu"
          shouldShow={hasText}
          className={cn(popupClass, 'z-20 p-1')}
        >
          <BubbleTools editor={editor} groups={[...bubbleToolbar, ...(kit?.bubbleItems ?? [])]} />
        </BubbleMenu>
      )}
      {panel === 'find' && (
        // Beside a text that is the page, it keeps off the lines.
        <div className={isPage && !groups ? 'fixed top-22 right-1 z-20' : 'sticky top-9 z-10 h-0'}>
          <FindBar
            editor={editor}
            placeholder={isPage ? 'Find in page...' : undefined}
            onClose={() => setPanel(undefined)}
          />
        </div>
      )}
      <EditorContent
        editor={editor}
        className={cn('flex min-h-0 flex-1 flex-col', !isPage && 'overflow-y-auto')}
      />
      {editable && <SlashMenu editor={editor} />}
      {editable && enableDragHandles && <BlockHandle editor={editor} />}
      {panel === 'link' && <LinkPanel editor={editor} onClose={() => setPanel(undefined)} />}
      <input
        ref={files}
        type="file"
        accept="image/png,image/jpeg,image/gif,image/webp,image/avif"
        multiple
        hidden
        onChange={(event) => {
          void insertPictures(editor, [...(event.target.files ?? [])])
          event.target.value = ''
        }}
      />
    </div>
  )
}

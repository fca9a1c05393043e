import { type AnyExtension, Extension } from '@tiptap/core'
import { Highlight } from '@tiptap/extension-highlight'
import { Image } from '@tiptap/extension-image'
import { TaskList } from '@tiptap/extension-list'
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { TextAlign } from '@tiptap/extension-text-align'
import { FontFamily, FontSize, TextStyle } from '@tiptap/extension-text-style'
import { StarterKit } from '@tiptap/starter-kit'
import { safeLink } from '#lib/richText/safeLink.ts'
import { standardSlashItems } from './actions.ts'
import { BlockChoice } from './blockChoice.ts'
import { Find } from './find.ts'
import { GhostCompletion } from './ghost/ghostCompletion.ts'
import { UserKeys } from './keys/userKeys.ts'
import type { TextKit } from './kit.ts'
import { LateViews } from './lateViews.ts'
import { MarkdownKeys } from './markdownKeys.ts'
import { PasteText } from './pasteText.ts'
import { Pictures } from './pictures.ts'
import { FormFieldDrop } from './signing/formFieldDrop.ts'
import { SlashMenuKeys } from './slashKeys.ts'
import { TextDirection } from './textDirection.ts'
import { ToDoItem, ToDoKeys } from './toDoItem.ts'
import { WriteBelow } from './writeBelow.ts'
import { WritingIssues } from './writingIssues.ts'

/** The editor would gather the attributes of all extensions anew for each node that has a view. */
const KnownAttributes = Extension.create({
  name: 'knownAttributes',
  onBeforeCreate() {
    const { extensionManager } = this.editor
    Object.defineProperty(extensionManager, 'attributes', { value: extensionManager.attributes })
  },
})

/** Everything that a text can hold and do, with what an app adds to it or leaves out. */
export function extensionsOf({
  nodes = [],
  without = [],
  slashItems = [],
  hasBlockLibrary = false,
}: TextKit = {}): AnyExtension[] {
  const left = new Set([...without, ...nodes.map(({ name }) => name)])
  const starterKit = StarterKit.configure({
    // It would add a paragraph to a text that somebody only looked at.
    trailingNode: false,
    dropcursor: { color: 'var(--primary)', width: 2 },
    link: {
      openOnClick: false,
      defaultProtocol: 'https',
      isAllowedUri: (address) => safeLink(address) !== undefined,
    },
    ...Object.fromEntries([...left].map((name) => [name, false])),
  })
  const others: AnyExtension[] = [
    TaskList,
    ToDoItem,
    ToDoKeys,
    Table.configure({ resizable: true, allowTableNodeSelection: true }),
    TableRow,
    TableHeader,
    TableCell,
    Image,
    Highlight,
    TextStyle,
    FontFamily,
    FontSize,
    TextAlign.configure({ types: ['heading', 'paragraph'] }),
    BlockChoice.configure({ isOn: hasBlockLibrary }),
    SlashMenuKeys.configure({ items: [...standardSlashItems, ...slashItems] }),
    Pictures,
    PasteText,
    MarkdownKeys,
    Find,
    TextDirection,
    WriteBelow,
    UserKeys,
    FormFieldDrop,
    WritingIssues,
    LateViews,
    GhostCompletion,
    KnownAttributes,
  ]
  return [starterKit, ...others.filter(({ name }) => !left.has(name)), ...nodes]
}

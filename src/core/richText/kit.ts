import type { AnyExtension, Editor } from '@tiptap/core'
import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'

/** Something to do with a text, described once for the toolbar and the slash menu. */
export interface TextAction {
  /** Its name, as in "Bulleted list". */
  label: string
  icon: LucideIcon
  /** Other words by which people look for it in the slash menu. */
  words?: string
  /** With the macOS glyphs, as in "⌘B". The key itself is bound by the node or mark. */
  shortcut?: string
  /** The node or mark that it makes; an editor without that doesn't offer it. */
  makes?: string
  /** Its id in the block library, where that isn't what it makes. */
  block?: string
  run: (editor: Editor) => void
  isActive?: (editor: Editor) => boolean
  isAvailable?: (editor: Editor) => boolean
}

/** An action shown as a button, or a control of its own such as a menu of fields. */
export type ToolbarItem = TextAction | ComponentType<{ editor: Editor }>

/** What an app brings to its texts. Keep it outside the component, since a new one is a new editor. */
export interface TextKit {
  /** Offers the blocks that the writer has chosen in the block library, and no others. */
  hasBlockLibrary?: boolean
  /** Its own nodes, marks and plugins. One named like a standard one, such as "image", replaces that. */
  nodes?: AnyExtension[]
  /** Standard nodes and marks that its texts don't have, such as "codeBlock". */
  without?: string[]
  /** Shown in the slash menu after the standard ones. */
  slashItems?: TextAction[]
  /** Groups shown in the toolbar after the standard ones. */
  toolbarItems?: ToolbarItem[][]
  /** The same for the toolbar that stands beside a marked passage. */
  bubbleItems?: ToolbarItem[][]
}

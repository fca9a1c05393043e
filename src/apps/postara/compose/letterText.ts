import {
  alignments,
  bold,
  bulletList,
  clearFormatting,
  italic,
  link,
  orderedList,
  quote,
  strike,
  underline,
} from '#core/richText/actions.ts'
import type { TextKit, ToolbarItem } from '#core/richText/kit.ts'

/** What a letter can hold so that every mail program shows it. */
export const letterText: TextKit = {
  without: [
    'taskList',
    'taskItem',
    'codeBlock',
    'table',
    'details',
    'callout',
    'columns',
    'formula',
    'blockMath',
    'inlineMath',
    'video',
    'image',
    // A slash offers the mailbox's snippets.
    'slashMenu',
  ],
}

export const letterToolbar: readonly (readonly ToolbarItem[])[] = [
  [bold, italic, underline, strike, link],
  [bulletList, orderedList, quote],
  [...alignments, clearFormatting],
]

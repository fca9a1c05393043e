import type { BlockSetting } from './blockConfig.ts'

type Row = [id: string, label: string, icon: string, description: string, shortcut?: string]

/** Every kind of block that the editors know, by its section. Its id is what the editors call it. */
const rows: Record<string, Row[]> = {
  basic: [
    ['paragraph', 'Text', 'Pilcrow', 'Plain text to begin with', 'mod+alt+0'],
    ['heading1', 'Heading 1', 'Heading1', 'The title of a part', 'mod+alt+1'],
    ['heading2', 'Heading 2', 'Heading2', 'The title of a section', 'mod+alt+2'],
    ['heading3', 'Heading 3', 'Heading3', 'The title of a passage', 'mod+alt+3'],
    ['blockquote', 'Quote', 'Quote', 'Somebody else’s words', 'mod+shift+b'],
    ['horizontalRule', 'Divider', 'Minus', 'A line between two parts'],
  ],
  lists: [
    ['bulletList', 'Bulleted list', 'List', 'Points without an order', 'mod+shift+8'],
    ['orderedList', 'Numbered list', 'ListOrdered', 'Steps one after the other', 'mod+shift+7'],
    ['taskList', 'To-do list', 'ListChecks', 'Things to do, ticked off when done', 'mod+shift+9'],
  ],
  advanced: [
    ['callout', 'Callout', 'Lightbulb', 'A box that catches the eye'],
    ['toggle', 'Toggle', 'ListCollapse', 'Details that fold away'],
    ['table', 'Table', 'Table', 'Rows and columns'],
    ['columns', 'Columns', 'Columns2', 'Texts side by side'],
    ['codeBlock', 'Code block', 'SquareCode', 'Source code in its own colours', 'mod+alt+c'],
    ['equation', 'Equation', 'Sigma', 'A formula, set as in print'],
    ['diagram', 'Diagram', 'Workflow', 'A chart drawn from a few lines of text'],
    ['inlineDatabase', 'Database', 'TableProperties', 'Records with views and filters'],
  ],
  media: [
    ['image', 'Picture', 'ImagePlus', 'A photo or drawing'],
    ['video', 'Video', 'Video', 'A film, uploaded or by its link'],
    ['audio', 'Audio', 'AudioLines', 'A recording to listen to'],
    ['file', 'File', 'Paperclip', 'A document to open or download'],
  ],
  embed: [
    ['bookmark', 'Bookmark', 'Bookmark', 'A web page as a card'],
    ['pageLink', 'Link to page', 'FileSymlink', 'Another page on a line of its own'],
    ['pageMention', 'Mention a page', 'AtSign', 'Another page within a sentence'],
  ],
  other: [
    ['emoji', 'Emoji', 'Smile', 'A small sign within a sentence'],
    ['breadcrumb', 'Breadcrumb', 'Route', 'The way to the page'],
    ['button', 'Button', 'SquareMousePointer', 'Does something when it is pressed'],
    ['pageBreak', 'Page break', 'SeparatorHorizontal', 'Goes on at the top of a new page'],
  ],
}

const entries = Object.entries(rows).flatMap(([section, list]) =>
  list.map((row, order) => ({ section, order, row })),
)

export const blockCatalogue: Record<string, BlockSetting> = Object.fromEntries(
  entries.map(({ section, order, row: [id, label, icon, , shortcut] }) => [
    id,
    { id, label, section, order, enabled: true, icon, ...(shortcut && { shortcut }), options: {} },
  ]),
)

export const blockDescriptions: Record<string, string | undefined> = Object.fromEntries(
  entries.map(({ row: [id, , , description] }) => [id, description]),
)

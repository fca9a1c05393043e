import { Selection } from '@tiptap/extensions'
import { ReactNodeViewRenderer } from '@tiptap/react'
import { AtSign, FileSymlink, Route, TableProperties } from 'lucide-react'
import { blockItems, insertBlock } from '#core/richText/blocks/blockItems.ts'
import { withBlocks } from '#core/richText/blocks/blockNodes.ts'
import type { TextAction, TextKit } from '#core/richText/kit.ts'
import { lateView } from '#core/richText/lateViews.ts'
import { storedNode, storedNodes } from '#core/richText/storedNodes.ts'
import { writingNodes } from '#core/richText/writingNodes.ts'
import { askAi } from '../ai/actions/askAiAction.ts'
import { InlineDatabaseView } from '../databases/InlineDatabaseView.tsx'
import { BreadcrumbView } from './PageBreadcrumb.tsx'
import { PageLinkView, PageMentionView } from './PageLinkViews.tsx'

declare module '@tiptap/core' {
  interface EditorEvents {
    /** Asks for a page to link to, or to mention within a line. */
    choosePage: 'pageLink' | 'pageMention'
    /** Asks for a new table where the caret stands. */
    addDatabase: undefined
  }
}

const pageLink: TextAction = {
  label: 'Link to page',
  icon: FileSymlink,
  words: 'reference backlink',
  makes: 'pageLink',
  run: (editor) => editor.emit('choosePage', 'pageLink'),
}
const pageMention: TextAction = {
  label: 'Mention a page',
  icon: AtSign,
  words: 'reference inline',
  makes: 'pageMention',
  run: (editor) => editor.emit('choosePage', 'pageMention'),
}

const database: TextAction = {
  label: 'Database',
  icon: TableProperties,
  words: 'table list records spreadsheet columns',
  makes: 'inlineDatabase',
  run: (editor) => editor.emit('addDatabase', undefined),
}

const breadcrumb: TextAction = {
  label: 'Breadcrumb',
  icon: Route,
  words: 'path pages above',
  makes: 'breadcrumb',
  run: (editor) => insertBlock(editor, { type: 'breadcrumb' }),
}

/** The stored nodes that this app shows in its own way. */
const views = [
  ...writingNodes,
  storedNode('pageLink').extend({
    addNodeView: () => lateView(ReactNodeViewRenderer(PageLinkView)),
  }),
  storedNode('pageMention').extend({
    addNodeView: () => ReactNodeViewRenderer(PageMentionView, { as: 'span' }),
  }),
  storedNode('breadcrumb').extend({ addNodeView: () => ReactNodeViewRenderer(BreadcrumbView) }),
  storedNode('inlineDatabase').extend({
    // What is typed and chosen in the table is no business of the text around it.
    addNodeView: () =>
      lateView(
        ReactNodeViewRenderer(InlineDatabaseView, {
          stopEvent: () => true,
          ignoreMutation: () => true,
        }),
      ),
  }),
]
const seen = new Set(views.map(({ name }) => name))

/** What is marked stays marked while the assistant works on it. */
const markedWhileAway = Selection.configure({ className: 'bg-primary/20' })

/** What pages can hold beyond any other text. */
export const notesKit: TextKit = {
  hasBlockLibrary: true,
  nodes: [
    ...withBlocks(storedNodes.filter(({ name }) => !seen.has(name))),
    ...views,
    markedWhileAway,
  ],
  slashItems: [...blockItems, database, pageLink, pageMention, breadcrumb, askAi],
  bubbleItems: [[askAi]],
}

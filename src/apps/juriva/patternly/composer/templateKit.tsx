import { Extension, getSchema } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { extensionsOf } from '#core/richText/extensions.ts'
import type { TextKit } from '#core/richText/kit.ts'
import type { NodeViews } from '#core/richText/RichText.tsx'
import { variableNode } from '#core/templates/variableNode.ts'
import { textAttribute } from '#lib/richText/document.ts'
import { variableType } from '#lib/templates/variable.ts'

/** The heading of a section says which one it is, and never by way of copied text. */
const sectionMarks = Extension.create({
  name: 'sectionMarks',
  addGlobalAttributes: () => [
    {
      types: ['heading'],
      attributes: Object.fromEntries(
        ['sectionId', 'clauseId', 'clauseSlug'].map((name) => [
          name,
          { default: null, rendered: false, keepOnSplit: false },
        ]),
      ),
    },
  ],
})

/** A section's title is a heading of the second level, so those within its text stand below that, however they got there. */
const lowerHeadings = Extension.create({
  name: 'lowerHeadings',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _, { doc, tr }) {
        if (!transactions.some(({ docChanged }) => docChanged)) return null
        doc.forEach(({ type, attrs }, at) => {
          if (type.name === 'heading' && attrs.level < 3) {
            tr.setNodeAttribute(at, 'level', attrs.level + 2)
          }
        })
        return tr.docChanged ? tr : null
      },
    }),
  ],
})

/** What every output of a template can hold. */
export const templateKit: TextKit = {
  nodes: [variableNode, sectionMarks, lowerHeadings],
  without: [
    'fontFamily',
    'fontSize',
    'highlight',
    'image',
    'table',
    'tableCell',
    'tableHeader',
    'tableRow',
    'taskItem',
    'taskList',
    'textStyle',
  ],
}

export const templateSchema = getSchema(extensionsOf(templateKit))

export const templateViews: NodeViews = {
  // A stranger's template loads nothing. Its editor knows no pictures either.
  image: () => null,
  [variableType]: (node) => (
    <span className="rounded-sm bg-primary-tint px-1 py-0.5 text-primary">
      {textAttribute(node, 'label') ?? textAttribute(node, 'key')}
    </span>
  ),
}

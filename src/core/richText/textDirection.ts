import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, type DecorationSet } from '@tiptap/pm/view'
import { isRightToLeft } from '#lib/papers/direction.ts'
import { blockMarks } from './blockMarks.ts'

/** Written from the left in every language, whatever stands in them. */
const leftToRight = new Set(['codeBlock', 'equation', 'inlineDatabase'])
/** Each begins on the side on which its own first letter does. */
const detected = new Set([
  'paragraph',
  'heading',
  'blockquote',
  'bulletList',
  'orderedList',
  'taskList',
  'table',
  'callout',
  'toggle',
])

/** What a block's letters say, or nothing when it has none. Blocks are only made anew where they change. */
const known = new WeakMap<Node, boolean | undefined>()

function ownDirection(block: Node): boolean | undefined {
  if (!known.has(block)) {
    const text = block.textContent
    const answer = isRightToLeft(text)
    known.set(block, answer === isRightToLeft(text, true) ? answer : undefined)
  }
  return known.get(block)
}

/** A text as a whole goes like its first letter. */
function isRtlText(doc: Node): boolean {
  for (let i = 0; i < doc.childCount; i++) {
    const direction = ownDirection(doc.child(i))
    if (direction !== undefined) return direction
  }
  return false
}

/**
 * The directions of a block and those inside it, where they go another way than what they stand in:
 * drawing a long text takes the longer the more of its blocks are marked. Without letters, a block goes
 * like what is around it.
 */
function directionsIn(block: Node, position: number, isOutsideRtl: boolean): Decoration[] {
  const { name } = block.type
  const isLtr = leftToRight.has(name)
  const own = detected.has(name) ? ownDirection(block) : undefined
  const isRtl = !isLtr && (own ?? isOutsideRtl)
  const marks: Decoration[] = []
  if (isRtl !== isOutsideRtl) {
    const dir = isRtl ? 'rtl' : 'ltr'
    marks.push(Decoration.node(position, position + block.nodeSize, { dir, 'data-dir': dir }))
  }
  if (!isLtr && !block.isTextblock) {
    block.forEach((child, offset) => {
      marks.push(...directionsIn(child, position + 1 + offset, isRtl))
    })
  }
  return marks
}

const key = new PluginKey<DecorationSet>('textDirection')

/** Marks the blocks that go another way than the text as a whole. */
export const textDirectionDecorations = () =>
  blockMarks(
    key,
    (block, position, doc) => directionsIn(block, position, isRtlText(doc)),
    (before, after) => isRtlText(before) !== isRtlText(after),
  )

/** Texts in Arabic or Hebrew begin on the right, their lists and tables too. */
export const TextDirection = Extension.create({
  name: 'blockDirection',
  addProseMirrorPlugins: () => [
    textDirectionDecorations(),
    new Plugin({
      props: { attributes: ({ doc }) => ({ dir: isRtlText(doc) ? 'rtl' : 'ltr' }) },
    }),
  ],
})

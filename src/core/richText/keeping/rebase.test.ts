import { getSchema } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import { expect, it } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { workTime } from '../../../../tests/ground/workTime.ts'
import { extensionsOf } from '../extensions.ts'
import { applyChanges, changesBetween, isReplaced } from './changes.ts'
import { rebase } from './rebase.ts'
import { stepsOf } from './typedSteps.ts'

const schema = getSchema(extensionsOf())

/** One block a line; "# " is a heading, "- " an item of a list, "[ ] " a to-do. */
const textOf = (lines: string) => {
  const p = (text: string): RichNode =>
    text ? { type: 'paragraph', content: [{ type: 'text', text }] } : { type: 'paragraph' }
  const blocks = lines.split('\n').map((line): RichNode => {
    if (line.startsWith('# ')) return { ...p(line.slice(2)), type: 'heading', attrs: { level: 1 } }
    if (line.startsWith('- ')) {
      const items = line.slice(2).split('; ')
      return {
        type: 'bulletList',
        content: items.map((item) => ({ type: 'listItem', content: [p(item)] })),
      }
    }
    if (/^\[.\] /.test(line)) {
      const attrs = { checked: line[1] === 'x' }
      return {
        type: 'taskList',
        content: [{ type: 'taskItem', attrs, content: [p(line.slice(4))] }],
      }
    }
    return p(line)
  })
  return schema.nodeFromJSON({ type: 'doc', content: blocks })
}

const changed = (from: Node, to: Node) =>
  applyChanges(new Transform(from), changesBetween(from, to))

it.each([
  [
    'other paragraphs',
    'One\nTwo\nThree',
    'One!\nTwo\nThree',
    'One\nTwo\nThree?',
    'One!\nTwo\nThree?',
  ],
  ['the same paragraph', 'The plan', 'The new plan', 'The plan holds', 'The new plan holds'],
  [
    'a word that the other one replaces',
    'a long day',
    'a loXng day',
    'a short day',
    'a shoXrt day',
  ],
  ['a new paragraph above', 'Two', 'Two and more', 'One\nTwo', 'One\nTwo and more'],
  [
    'a paragraph that the other deletes',
    'One\nTwo\nThree',
    'One\nTwo, typed\nThree',
    'One\nThree',
    'One\nTwo, typed\nThree',
  ],
  [
    'a paragraph that the writer deletes',
    'One\nTwo\nThree',
    'One\nThree',
    'One\nTwo, typed\nThree',
    'One\nTwo, typed\nThree',
  ],
  [
    'what becomes a heading',
    'Title\nText',
    'Title of mine\nText',
    '# Title\nText',
    '# Title of mine\nText',
  ],
  ['items of one list', '- a; b; c', '- a; b1; c', '- a; b; c; d', '- a; b1; c; d'],
  ['a to-do that is ticked', '[ ] Call', '[ ] Call Ann', '[x] Call', '[x] Call Ann'],
  ['an emoji', 'a 😀 b', 'a 😀 bc', 'a 😃 b', 'a 😃 bc'],
])('merges %s', (_, base, own, theirs, merged) => {
  const [began, typed, other] = [base, own, theirs].map(textOf) as [Node, Node, Node]
  const change = new Transform(typed)
  rebase(change, stepsOf(changed(began, typed)), stepsOf(changed(began, other)))
  expect(change.doc.toJSON()).toEqual(textOf(merged).toJSON())
})

it('finds small changes far apart in a long text, quickly', () => {
  const lines = Array.from({ length: 5000 }, (_, i) => `Paragraph ${i}`)
  const changed = lines.with(0, 'Paragraph 0 begins').with(4999, 'Paragraph 4999 ends')
  const [before, after] = [textOf(lines.join('\n')), textOf(changed.join('\n'))]
  const start = workTime()
  const changes = changesBetween(before, after)
  expect(workTime() - start).toBeLessThan(1000)
  expect(
    changes.filter(isReplaced).map(({ content }) => content.textBetween(0, content.size)),
  ).toEqual([' begins', ' ends'])
})

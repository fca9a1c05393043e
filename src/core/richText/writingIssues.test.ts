// @vitest-environment jsdom

import { Editor } from '@tiptap/core'
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { docText } from '#lib/richText/docText.ts'
import { extensionsOf } from './extensions.ts'
import { formField } from './signing/formField.ts'
import { insertFormField } from './signing/formFieldDrop.ts'
import { showWritingIssues } from './writingIssues.ts'

beforeAll(() => {
  document.elementFromPoint = () => null
})
let editor: Editor
afterEach(() => editor.destroy())

const open = (...lines: string[]) => {
  editor = new Editor({
    element: document.createElement('div'),
    extensions: extensionsOf({ nodes: [formField] }),
    content: lines.map((line) => `<p>${line}</p>`).join(''),
  })
}
const marked = () =>
  [...editor.view.dom.querySelectorAll('.proselo-issue')].map(
    ({ textContent, className }) => `${className.split('-').at(-1)}: ${textContent}`,
  )

it('marks findings where their words stand today, and tells once which of them were edited', async () => {
  open('We <strong>rec</strong>ieve it.', 'Then teh end, definately.')
  const { text } = docText(editor.getJSON())
  const issue = (id: string, original: string, startIndex = text.indexOf(original)) => ({
    id,
    type: id,
    original,
    startIndex,
    endIndex: startIndex + original.length,
  })
  const onInvalidated = vi.fn()
  showWritingIssues(
    editor,
    [issue('spelling', 'recieve'), issue('typo', 'teh', 2), issue('gone', 'nowhere', 3)],
    onInvalidated,
  )
  expect(marked()).toEqual(['spelling: rec', 'spelling: ieve', 'typo: teh'])

  const at = (word: string) => {
    const { text: now, positionAt } = docText(editor.getJSON())
    return positionAt(now.indexOf(word))
  }
  editor.commands.insertContentAt(1, 'Today ')
  editor.commands.insertContentAt(at('teh') + 3, ' ')
  await Promise.resolve()
  expect(onInvalidated).not.toHaveBeenCalled()
  editor.commands.insertContentAt(at('teh') + 3, 'n')
  editor.commands.insertContentAt(at('tehn') + 1, 'x')
  expect(onInvalidated).not.toHaveBeenCalled()
  await Promise.resolve()
  expect(onInvalidated.mock.calls).toEqual([[['typo']]])
  showWritingIssues(editor, [])
  expect(marked()).toEqual([])
})

it('puts a signing field into the line or below it, and gives a copy an id of its own', () => {
  open('Signed:')
  const field = { fieldType: 'signature', label: 'Signature' }
  insertFormField(editor, 8, field)
  insertFormField(editor, editor.state.doc.content.size, field)
  const fields = () => {
    const found: [unknown, unknown][] = []
    editor.state.doc.descendants(({ type, attrs }, _, parent) => {
      if (type.name === 'formField') found.push([attrs.fieldId, parent?.textContent])
    })
    return found
  }
  expect(fields().map(([, line]) => line)).toEqual(['Signed:', ''])
  const first = editor.state.doc.child(0)
  editor.view.dispatch(editor.state.tr.insert(0, first))
  const ids = fields().map(([id]) => id)
  expect(new Set(ids).size).toBe(3)
  for (const id of ids) expect(id).toMatch(/^ff_[0-9a-z]{7}$/)
})

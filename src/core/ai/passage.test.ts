// @vitest-environment jsdom
import { Editor } from '@tiptap/core'
import { afterEach, beforeAll, expect, it } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { withVariables } from '#lib/richText/splitTexts.ts'
import { extensionsOf } from '../richText/extensions.ts'
import { storedNodes } from '../richText/storedNodes.ts'
import { isAsItWas, type PassageKit, readPassage, shownAnswer } from './passage.ts'
import { putAnswer } from './putAnswer.ts'

beforeAll(() => {
  document.elementFromPoint = () => null
  Range.prototype.getClientRects = () => [] as unknown as DOMRectList
  Range.prototype.getBoundingClientRect = () => new DOMRect()
})
let editor: Editor
afterEach(() => editor.destroy())

const kit: PassageKit = {
  read: (markdown) => withVariables(fromMarkdown(markdown)),
  wordsOf: ({ type, attrs }) => (type === 'variable' ? `{{${attrs?.variableName}}}` : undefined),
}
const field = `<span data-type="formField" data-field-id="f1" data-field-type="signature" data-label="Signature of the tenant"></span>`
const variable = `<span data-type="variable" data-variable-name="tenant"></span>`

const open = (html: string) => {
  editor = new Editor({
    element: document.createElement('div'),
    extensions: extensionsOf({ nodes: [...storedNodes] }),
    content: html,
  })
  const place = { from: 0, to: editor.state.doc.content.size }
  return { place, passage: readPassage(editor, place, kit) }
}
/** The text as HTML, as far as it matters here. */
const html = () =>
  editor
    .getHTML()
    .replace(/<span data-type="formField".*?<\/span>/g, '[field]')
    .replace(/<span data-type="variable".*?<\/span>/g, '[variable]')
    .replace(/<img[^>]*>/g, '[picture]')
    .replace(/ (target|rel)="[^"]*"/g, '')

const contract = `<h2>Leese</h2><p>The <strong>tennant</strong> ${variable} pays <a href="https://a.test">the rent</a>, <u>allways</u>.</p>
<ul><li><p>On the furst</p></li><li><p>5 * 3 in cash</p></li></ul><img src="https://a.test/x.png"><p>Signed: ${field} hear</p>`

it('changes the words that are other ones, and nothing beside them', () => {
  const { place, passage } = open(contract)
  expect(passage.text).toContain('The **tennant** {{tenant}} pays [the rent](https://a.test)')
  const answer = passage.text
    .replace('Leese', 'Lease')
    .replace('tennant', 'tenant')
    .replace('the rent', 'his rent')
    .replace('allways', 'always')
    .replace('furst', 'first')
    .replace('hear', 'here')
  expect(shownAnswer(answer, passage)).toContain('Signed: [Signature of the tenant] here')
  putAnswer(editor, place, passage, answer, kit)
  expect(html()).toBe(
    '<h2>Lease</h2><p>The <strong>tenant</strong> [variable] pays <a href="https://a.test">his rent</a>, <u>always</u>.</p>' +
      '<ul><li><p>On the first</p></li><li><p>5 * 3 in cash</p></li></ul>[picture]<p>Signed: [field] here</p>',
  )
})

it.each([
  ['leaves the field out', 'Signed here, {{tenant}}', '<p>Signed [field]here, [variable]</p>'],
  ['moves it', '{formField-1} Signed, {{tenant}}', '<p>[field] Signed, [variable]</p>'],
  ['says it in bold', '**Signed** {formField-1}', '<p><strong>Signed</strong> [field]</p>'],
  ['adds a variable', 'Signed {{date}} {formField-1}', '<p>Signed [variable] [field]</p>'],
  [
    'takes another form',
    '- Signed\n- {{tenant}}',
    '<ul><li><p>Signed</p></li><li><p>[variable]</p></li></ul><p>[field]</p>',
  ],
  ['keeps it in another form', '# {formField-1}\n\nSigned', '<h1>[field]</h1><p>Signed</p>'],
])('keeps a signing field when an answer %s', (_, answer, expected) => {
  const { place, passage } = open(`<p>Sined ${field}, ${variable}</p>`)
  putAnswer(editor, place, passage, answer, kit)
  expect(html()).toBe(expected)
})

it('works on a few words of a line, and notices what is written there meanwhile', () => {
  open('<p>One <em>too</em> three</p><p>four</p>')
  const place = { from: 5, to: 8 }
  const passage = readPassage(editor, place, kit)
  expect(passage.text).toBe('*too*')
  expect(isAsItWas(editor, place, passage)).toBe(true)
  editor.commands.insertContentAt(6, 'x')
  expect(isAsItWas(editor, place, passage)).toBe(false)
  editor.commands.deleteRange({ from: 6, to: 7 })
  putAnswer(editor, place, passage, '*two*', kit)
  expect(html()).toBe('<p>One <em>two</em> three</p><p>four</p>')
})

it('knows each thing of a passage, also within lists and boxes', () => {
  const { passage } = open(
    `<ul><li><p>${field}</p></li></ul><div data-type="callout">${field}</div>`,
  )
  const names = [...passage.kept.values()].map(({ type }: RichNode) => type)
  expect(names).toEqual(['formField', 'formField'])
  expect(passage.text).toBe('- {formField-1}\n\n{formField-2}')
})

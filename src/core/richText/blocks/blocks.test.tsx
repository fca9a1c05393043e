// @vitest-environment jsdom
import { cleanup } from '@testing-library/react'
import { Editor } from '@tiptap/core'
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { table } from '../actions.ts'
import { extensionsOf } from '../extensions.ts'
import { insertPictures } from '../pictures.ts'
import { storedNodes } from '../storedNodes.ts'
import { insertBlock } from './blockItems.ts'
import { withBlocks } from './blockNodes.ts'
import { writeAttributes } from './media/writeAttributes.ts'
import { sanitizePreviewHtml } from './previews/sanitizePreviewHtml.ts'

beforeAll(() => {
  Range.prototype.getBoundingClientRect = () => new DOMRect()
  Range.prototype.getClientRects = () => [] as unknown as DOMRectList
})
const editors: Editor[] = []
afterEach(() => {
  cleanup()
  for (const editor of editors.splice(0)) editor.destroy()
})

const p = (text = ''): RichNode => ({
  type: 'paragraph',
  ...(text && { content: [{ type: 'text', text }] }),
})
const open = (...content: RichNode[]) => {
  const editor = new Editor({
    extensions: extensionsOf({ nodes: withBlocks(storedNodes) }),
    content: { type: 'doc', content },
  })
  editors.push(editor)
  return editor
}
const press = ({ view }: Editor, key: string) => {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  view.someProp('handleKeyDown', (handle) => handle(view, event))
}
/** Each block with its text, one inside the other. */
const outline = (node: RichNode): string =>
  node.type === 'text'
    ? (node.text ?? '')
    : `${node.type}(${(node.content ?? []).map(outline).join(' ')})`
const blocksOf = (editor: Editor) =>
  (editor.getJSON() as RichNode).content!.map((node) => outline(node))

const toggle = (title: string, ...content: RichNode[]): RichNode => ({
  type: 'toggle',
  attrs: { expanded: true },
  content: [
    { type: 'toggleSummary', content: [p(title)] },
    { type: 'toggleContent', content },
  ],
})

it('leads from a toggle’s title into it, out below it, and dissolves it', () => {
  const editor = open(toggle('Packing', p()))
  editor.commands.setTextSelection(3 + 'Packing'.length)
  press(editor, 'Enter')
  editor.commands.insertContent('Socks')
  press(editor, 'Enter')
  press(editor, 'Enter')
  editor.commands.insertContent('Below')
  const summary = 'toggleSummary(paragraph(Packing))'
  expect(blocksOf(editor)).toEqual([
    `toggle(${summary} toggleContent(paragraph(Socks)))`,
    'paragraph(Below)',
  ])
  editor.commands.setTextSelection(3)
  press(editor, 'Backspace')
  expect(blocksOf(editor)).toEqual(['paragraph(Packing)', 'paragraph(Socks)', 'paragraph(Below)'])
})

it('puts a block beside the line where the caret stands, and cuts no word in two', () => {
  const video = { type: 'video' }
  const cases: [number, string[]][] = [
    [1, ['video()', 'paragraph(Delivery)', 'paragraph(Next)']],
    [5, ['paragraph(Delivery)', 'video()', 'paragraph(Next)']],
    [9, ['paragraph(Delivery)', 'video()', 'paragraph(Next)']],
    [13, ['paragraph(Delivery)', 'paragraph(Next)', 'video()', 'paragraph()']],
  ]
  for (const [caret, after] of cases) {
    const editor = open(p('Delivery'), p('Next'))
    editor.commands.setTextSelection(caret)
    insertBlock(editor, video)
    expect(blocksOf(editor)).toEqual(after)
  }
  const editor = open(p('Delivery'))
  editor.commands.setTextSelection(5)
  table.run(editor)
  expect(blocksOf(editor)[0]).toBe('paragraph(Delivery)')
  expect(blocksOf(editor)[1]).toMatch(/^table/)
})

it.each([
  ['a paragraph', p(), '', ['video()']],
  ['code', { type: 'codeBlock' }, '', ['codeBlock()']],
  ['a paragraph, as part of a copied page', p(), `<p>${'x'.repeat(300)}</p>`, ['paragraph()']],
])('makes a video of a link pasted into %s only where it stands alone', (_, block, html, after) => {
  const editor = open(block as RichNode)
  editor.commands.setTextSelection(1)
  const data = { 'text/plain': ' https://youtu.be/abcDEF_-123 ', 'text/html': html }
  const clipboardData = { getData: (type: keyof typeof data) => data[type] ?? '', files: [] }
  const event = Object.assign(new Event('paste', { cancelable: true }), { clipboardData })
  const plugin = editor.state.plugins.find((each) =>
    (each as unknown as { key: string }).key.startsWith('videoAutoEmbedPaste'),
  )
  plugin!.props.handlePaste!.call(
    plugin!,
    editor.view,
    event as unknown as ClipboardEvent,
    null as never,
  )
  expect(blocksOf(editor).slice(0, 1)).toEqual(after)
})

it('takes dropped files in their order, and tries one again that failed', async () => {
  const editor = open(p())
  const add = vi
    .fn()
    .mockRejectedValueOnce(new Error('No connection.'))
    .mockImplementation(async ({ name }: File) => ({ type: 'file', attrs: { name } }))
  editor.storage.pictures.addFile = add
  const names = () =>
    (editor.getJSON() as RichNode).content!.flatMap(({ attrs }) => attrs?.name ?? [])
  const done = insertPictures(
    editor,
    ['a.pdf', 'b.pdf', 'c.pdf'].map((name) => new File(['x'], name)),
    1,
  )
  await vi.waitFor(() => expect(names()).toEqual(['b.pdf', 'c.pdf']))
  const sign = editor.view.dom.querySelector('.picture-waiting')
  expect(sign?.textContent).toContain('“a.pdf” was not added. No connection.')
  sign!.querySelector('button')!.click()
  await done
  expect(names().sort()).toEqual(['a.pdf', 'b.pdf', 'c.pdf'])
  expect(editor.view.dom.querySelector('.picture-waiting')).toBeNull()
})

it('stores what an upload gave at once, also when the view is gone, and only in its own node', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const editor = open({ type: 'file' }, p('After'))
  const flags: unknown[] = []
  editor.on('transaction', ({ transaction }) =>
    flags.push(transaction.getMeta('jotwell:immediateSave')),
  )
  const updateAttributes = () => {
    throw new Error('gone')
  }
  const write = (position: number) =>
    writeAttributes({ editor, getPos: () => position, updateAttributes }, 'file', { name: 'a.pdf' })
  write(0)
  expect(editor.state.doc.child(0).attrs.name).toBe('a.pdf')
  expect(flags).toEqual([true])
  write(1)
  expect(flags).toHaveLength(1)
})

it('shows of a converted document only what can’t act', () => {
  const html = `<h1 onclick="x()">Plan</h1><script>x()</script><form><input></form>
    <a href="javascript:x()">bad</a><a href="https://a.example">good</a>
    <img src="data:text/html,x"><img src="data:image/png;base64,AA" style="position:fixed">
    <svg><a xlink:href="javascript:x()">s</a></svg>`
  expect(sanitizePreviewHtml(html).replace(/\s+/g, ' ')).toBe(
    '<h1>Plan</h1> <a>bad</a><a href="https://a.example" target="_blank" rel="noopener noreferrer">good</a> <img><img src="data:image/png;base64,AA"> ',
  )
})

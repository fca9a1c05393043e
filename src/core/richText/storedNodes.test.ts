// @vitest-environment jsdom
import { generateHTML, generateJSON, getSchema } from '@tiptap/core'
import { expect, it } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { extensionsOf } from './extensions.ts'
import { fitsSchema } from './fitsSchema.ts'
import { storedNodes } from './storedNodes.ts'

const extensions = extensionsOf({ nodes: [...storedNodes] })
const read = (html: string) => (generateJSON(html, extensions) as RichNode).content![0]!
const write = (node: RichNode) => generateHTML({ type: 'doc', content: [node] }, extensions)

it.each([
  [
    '<div data-type="callout" data-icon="">a</div>',
    { icon: null, color: 'default' },
    'data-icon=""',
  ],
  ['<div data-type="callout">a</div>', { icon: '💡' }, 'data-icon="💡"'],
  [
    '<div data-type="video" data-size="abc" src="a.mp4"></div>',
    { size: 0, src: 'a.mp4' },
    'data-src="a.mp4"',
  ],
  [
    '<div data-type="file" data-preview="1" data-size="12"></div>',
    { previewExpanded: true, size: 12 },
    'data-preview="1"',
  ],
  [
    '<div data-type="button" data-label="Go"></div>',
    { label: 'Go', actionType: 'insert_text' },
    'data-action-value=""',
  ],
  [
    '<pre><code class="language-ts">a</code></pre>',
    { language: 'ts', wrap: true },
    'data-language="ts"',
  ],
  [
    '<pre data-wrap="false" data-line-numbers="true"><code>a</code></pre>',
    { language: 'plaintext', wrap: false, showLineNumbers: true },
    'data-line-numbers="true"',
  ],
  [
    '<img src="https://a.example/b.png" data-s3-key="k">',
    { 'data-s3-key': 'k', 'data-s3-app': null },
    'data-s3-key="k"',
  ],
])('reads %s and writes it in the same form', (html, attrs, written) => {
  const node = read(html)
  expect(node.attrs).toMatchObject(attrs)
  expect(write(node)).toContain(written)
  expect(read(write(node))).toEqual(node)
})

it('writes whether a field is required, and no size that is 0', () => {
  const field = { type: 'formField', attrs: { fieldId: 'f' } }
  expect(write({ type: 'paragraph', content: [field] })).toContain('data-required="false"')
  expect(write({ type: 'video' })).not.toContain('data-size')
})

it('holds a document with all of them whole', () => {
  const schema = getSchema(extensions)
  const p = { type: 'paragraph' }
  const toggle = {
    type: 'toggle',
    attrs: { expanded: false },
    content: [
      { type: 'toggleSummary', content: [p, p] },
      { type: 'toggleContent', content: [p] },
    ],
  }
  const singles = storedNodes
    .filter(({ name }) => schema.nodes[name]!.isAtom && name !== 'image')
    .map(({ name }) => ({ type: name }))
  const inline = singles.filter(({ type }) => schema.nodes[type]!.isInline)
  const blocks = singles.filter(({ type }) => !schema.nodes[type]!.isInline)
  const document = { type: 'doc', content: [toggle, ...blocks, { ...p, content: inline }] }
  expect([inline.length, blocks.length]).toEqual([3, 12])
  expect(fitsSchema(document, schema)).toBe(true)
})

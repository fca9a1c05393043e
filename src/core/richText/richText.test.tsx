// @vitest-environment jsdom

import { act, cleanup, render, screen } from '@testing-library/react'
import { type Editor, generateJSON } from '@tiptap/core'
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { cleanPaste, type PastedPicture } from './cleanPaste.ts'
import { copyPictures } from './copyPictures.ts'
import { extensionsOf } from './extensions.ts'
import { findText } from './find.ts'
import { htmlOfText } from './pasteText.ts'
import { RichTextEditor } from './RichTextEditor.tsx'
import { agreementOf, foreign } from './sampleTexts.ts'

beforeAll(() => {
  // Places on the screen, which this document has none of.
  const nowhere = () => new DOMRect()
  Range.prototype.getBoundingClientRect = nowhere
  Range.prototype.getClientRects = () => [] as unknown as DOMRectList
  document.elementFromPoint = () => null
})
afterEach(cleanup)

const textOf = (text: string): RichDocument => ({
  type: 'doc',
  content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
})

function open(content: RichDocument) {
  const onUpdate = vi.fn()
  let editor: Editor | undefined
  const show = (shown: RichDocument) => (
    <RichTextEditor
      label="Notes"
      content={shown}
      onUpdate={onUpdate}
      onEditorReady={(ready) => {
        editor = ready
      }}
    />
  )
  const { rerender, unmount } = render(show(content))
  return {
    onUpdate,
    unmount,
    ready: () => vi.waitFor(() => editor ?? Promise.reject(new Error('No editor yet'))),
    give: (next: RichDocument) => rerender(show(next)),
  }
}

describe('a text and its host', () => {
  it('hands over the last words when it is left before the pause', async () => {
    const { ready, unmount, onUpdate } = open(textOf('Signed'))
    const editor = await ready()
    act(() => void editor.commands.insertContentAt(7, ' today'))
    expect(onUpdate).not.toHaveBeenCalled()
    unmount()
    expect(onUpdate.mock.calls.map(([document]) => docText(document).text)).toEqual([
      'Signed today',
    ])
  })

  it('shows another document without reporting it, and Undo keeps to that one', async () => {
    const { ready, give, onUpdate } = open(textOf('First'))
    const editor = await ready()
    act(() => void editor.commands.insertContentAt(6, ' draft'))
    await vi.waitFor(() => expect(onUpdate).toHaveBeenCalledOnce())
    give(onUpdate.mock.calls[0]![0])
    expect(editor.can().undo()).toBe(true)
    give(textOf('Second'))
    expect(editor.getText()).toBe('Second')
    expect(editor.can().undo()).toBe(false)
    expect(onUpdate).toHaveBeenCalledOnce()
  })

  it.each<[string, RichDocument]>([
    ['block', foreign],
    [
      'mark',
      {
        type: 'doc',
        content: [
          {
            type: 'paragraph',
            content: [{ type: 'text', text: 'x', marks: [{ type: 'comment' }] }],
          },
        ],
      },
    ],
    [
      'attribute',
      {
        type: 'doc',
        content: [{ type: 'image', attrs: { src: 'https://a.example/b.png', 'data-s3-key': 'k' } }],
      },
    ],
  ])('only shows a document with an unknown %s', (_, document) => {
    const { onUpdate, unmount } = open(document)
    expect(screen.getByText('This text can only be read here')).toBeTruthy()
    expect(screen.queryByRole('textbox')).toBeNull()
    unmount()
    expect(onUpdate).not.toHaveBeenCalled()
  })
})

it('tells where each letter of the plain text stands, and finds words that are bold in part', async () => {
  const empty: RichNode[] = [
    { type: 'paragraph' },
    { type: 'horizontalRule' },
    { type: 'heading', attrs: { level: 2 } },
  ]
  const document = { type: 'doc', content: [...empty, ...agreementOf(1).content!] }
  const editor = await open(document).ready()
  const { text, positionAt } = docText(document)
  const { doc } = editor.state
  for (const [index, letter] of [...text].entries()) {
    if (letter === '\n') continue
    expect(doc.textBetween(positionAt(index), positionAt(index) + 1)).toBe(letter)
  }
  expect(findText(doc, 'between HALDEN robotics')).toEqual([
    { from: positionAt(text.indexOf('between')), to: positionAt(text.indexOf(', Inc.')) },
  ])
  const laugh = await open(textOf('haha hahaha')).ready()
  expect(findText(laugh.state.doc, 'HAHA').map(({ from }) => from)).toEqual([1, 6, 8])
})

it('copies the pictures of other texts, whose readers and life are others', () => {
  const home = { app: 'offerly', workspaceId: 'w1' }
  const stored = (app: string, workspace: string) =>
    `<img alt="Team" data-s3-key="a.png" data-s3-app="${app}" data-s3-workspace="${workspace}">`
  const own = `${stored('offerly', 'w1')}<img src="https://example.com/b.png">`
  const html = `<p data-pm-slice="0 0 []">Us</p>${own}`
  const copied: PastedPicture[] = []
  const keep = (pictures: PastedPicture[]) => copied.push(...pictures)
  expect(copyPictures(html, home, keep)).toBe(html)
  const mixed = copyPictures(
    `${html}${stored('editor/images', 'w1')}${stored('offerly', 'w2')}`,
    home,
    keep,
  )
  expect(mixed).toBe(`${html}${copied.map(({ mark }) => `<p>${mark}</p>`).join('')}`)
  expect(copied.map(({ file }) => file.name)).toEqual(['Team', 'Team'])
})

describe('what is pasted', () => {
  const word = (level: number, mark: string, text: string) =>
    `<p class=MsoListParagraph style='margin-left:36pt;mso-list:l0 level${level} lfo1'><span style='mso-list:Ignore'>${mark}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp; </span></span>${text}<o:p></o:p></p>`
  const item = (...content: RichNode[]) => ({ type: 'listItem', content })
  const p = (text: string, ...marks: string[]): RichNode => ({
    type: 'paragraph',
    content: [
      { type: 'text', text, ...(marks.length > 0 && { marks: marks.map((type) => ({ type })) }) },
    ],
  })

  it.each<[string, string, RichNode[]]>([
    [
      'lists of a word processor',
      `<style>p{color:red}</style>${word(1, '1.', 'Grant')}${word(2, '·', 'Shares')}${word(1, '2.', 'Term')}<p class=MsoNormal>After</p>`,
      [
        {
          type: 'orderedList',
          content: [
            item(p('Grant'), { type: 'bulletList', content: [item(p('Shares'))] }),
            item(p('Term')),
          ],
        },
        p('After'),
      ],
    ],
    [
      'emphasis that is written as a style',
      '<b style="font-weight:normal" id="docs-internal-guid-1"><p><span style="font-weight:700;color:#f00;font-family:Arial">Company</span></p></b>',
      [p('Company', 'bold')],
    ],
    [
      'a web page',
      '<nav>Home</nav><p onclick="steal()">Terms<img src="https://t.example/p.gif" width="1" height="1"></p><div style="display:none">secret</div><a href="javascript:steal()">Read</a><script>steal()</script>',
      [p('Terms'), p('Read')],
    ],
    [
      'exponents and indices',
      '<p>10<sup>6</sup> EUR, 5 m<span style="vertical-align:super">2</span>, CO<sub>2</sub>, 1<sup>st</sup></p>',
      [p('10⁶ EUR, 5 m², CO₂, 1st')],
    ],
    [
      'a list with boxes to tick among its points',
      '<ul><li><input type="checkbox" checked> Ship</li><li>Point</li></ul>',
      [
        { type: 'taskList', content: [{ type: 'taskItem', content: [p('Ship')] }] },
        { type: 'bulletList', content: [item(p('Point'))] },
      ],
    ],
    [
      'a box to tick that was copied without its list',
      '<li><input type="checkbox"> Ship</li>',
      [{ type: 'taskList', content: [{ type: 'taskItem', content: [p('Ship')] }] }],
    ],
  ])('keeps what is meant of %s', (_, html, expected) => {
    const { content } = generateJSON(cleanPaste(html), extensionsOf())
    const bare = JSON.parse(JSON.stringify(content), (key, value) =>
      key === 'attrs' ? undefined : value,
    )
    expect(bare).toEqual(expected)
  })

  it.each([
    ['- [x] Ship\n- [ ] Sell', 'data-checked="true"'],
    ['Name\tPrice\nInk\t12,5', '<td>12,5</td>'],
    ['# Plan\n\nWe **begin** in May.', '<h1>Plan</h1>'],
    // Neither an indented program nor a sentence with a star or a number in front is Markdown.
    ['\tif a\n\tthen b', undefined],
    ['# install\nnpm ci', undefined],
    ['1. May 2027', undefined],
    ['2 * 3 * 4 and a_b_c', undefined],
  ])('reads the plain text %j', (text, expected) => {
    const html = htmlOfText(text)
    if (expected) expect(cleanPaste(html ?? '')).toContain(expected)
    else expect(html).toBeUndefined()
  })

  it('hands over the pictures that stand in it, and drops them where a text takes none', () => {
    const html = '<p>Seal <img alt="Seal" src="data:image/png;base64,iVBORw0="></p>'
    const kept: PastedPicture[] = []
    const cleaned = cleanPaste(html, (pictures) => kept.push(...pictures))
    const [{ file, mark }] = kept as [PastedPicture]
    expect([cleaned, cleanPaste(html)]).toEqual([`<p>Seal ${mark}</p>`, '<p>Seal </p>'])
    expect([file.name, file.type, file.size]).toEqual(['Seal', 'image/png', 5])
  })
})

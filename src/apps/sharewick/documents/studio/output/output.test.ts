import { unzipSync } from 'fflate'
import { expect, it } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { renderNodeHtml } from '#lib/templates/html.ts'
import type { StudioSignatureParty } from '../template.ts'
import { buildStudioDocx } from './docx.ts'
import { signatureBlocksHtml } from './html.ts'
import { resolveSignatories } from './signatories.ts'

const text = (words: string, ...marks: NonNullable<RichNode['marks']>): RichNode => ({
  type: 'text',
  text: words,
  marks,
})
const block = (type: string, ...content: RichNode[]): RichNode => ({ type, content })
const p = (words: string) => block('paragraph', text(words))

const fund: StudioSignatureParty = {
  key: 'counterparty',
  role: 'Investor',
  nameKey: 'counterparty_name',
  signerKey: 'counterparty_signer_name',
  titleKey: 'counterparty_title',
}
const director = { key: 'company', role: 'Company', nameKey: 'company_signer_name' }

it.each([
  [
    'a company’s signer by title and company',
    director,
    { company_signer_name: ' Nora ', company_signer_title: 'CEO', company_name: 'Lumen' },
    { name: 'Nora', role: 'CEO, Lumen' },
  ],
  [
    'an unknown signer by role',
    director,
    { company_signer_name: ' ' },
    { name: 'Company', role: 'Company' },
  ],
  [
    'a fund by whoever signs for it',
    fund,
    { counterparty_name: 'Seed Fund', counterparty_signer_name: 'Priya', counterparty_title: 'GP' },
    { name: 'Priya', role: 'Investor', title: 'GP', entity: 'Seed Fund' },
  ],
  [
    'a person by name alone',
    fund,
    { counterparty_name: 'Priya', counterparty_title: 'left from before' },
    { name: 'Priya', role: 'Investor' },
  ],
])('names %s', (_, party, context, expected) => {
  const [signatory] = resolveSignatories({ signatureParties: [party], context })
  expect(signatory).toEqual({ key: party.key, ...expected })
})

it.each([
  [block('paragraph'), '<p>&nbsp;</p>'],
  [
    { type: 'heading', attrs: { level: 9, textAlign: 'center' }, content: [text('A')] },
    '<h6 style="text-align:center">A</h6>',
  ],
  [
    text('<b> & co', { type: 'bold' }, { type: 'link', attrs: { href: 'https://a.example/"x' } }),
    '<a href="https://a.example/&quot;x" rel="noreferrer"><strong>&lt;b&gt; &amp; co</strong></a>',
  ],
  [
    text('x', { type: 'link', attrs: { href: 'javascript:alert(1)' } }),
    '<a href="#" rel="noreferrer">x</a>',
  ],
  [
    { type: 'paragraph', attrs: { textAlign: 'left" onclick="x' }, content: [text('A')] },
    '<p>A</p>',
  ],
])('writes %j as %s', (node, html) => {
  expect(renderNodeHtml(node as RichNode)).toBe(html)
})

it('lets nobody’s name become a part of the page, and shows no signatures without signers', () => {
  const html = signatureBlocksHtml([{ key: 'a', name: '<img src=x>', role: 'R&D' }])
  expect(html).toContain('<strong>&lt;img src=x&gt;</strong> — R&amp;D')
  expect(signatureBlocksHtml([])).toBe('')
})

it('writes a DOCX with the agreed layout, in which every list begins with (a)', async () => {
  const list = block('orderedList', block('listItem', p('one')), block('listItem', p('two')))
  const document = block(
    'doc',
    { type: 'heading', attrs: { level: 1 }, content: [text('Note')] },
    list,
    list,
    block('blockquote', p('quoted')),
    { type: 'horizontalRule' },
  )
  const signer = { key: 'h', name: 'Ada', role: 'Holder', title: 'GP', entity: 'Seed Fund' }
  const files = unzipSync(await buildStudioDocx(document, 'Note', [signer]))
  const read = (name: string) => new TextDecoder().decode(files[name])
  const paragraphs = read('word/document.xml').match(/<w:p>.*?<\/w:p>/g) ?? []
  const look = (words: string) => {
    const found = paragraphs.find((each) => each.replace(/<[^>]+>/g, '') === words) ?? ''
    const spacing = /<w:spacing w:after="(\d+)" w:before="(\d+)"/.exec(found)
    return [Number(spacing?.[2]), Number(spacing?.[1]), /<w:jc w:val="(\w+)"/.exec(found)?.[1]]
  }
  expect([
    look('Note'),
    look('one'),
    look('SIGNATURES'),
    look('For and on behalf of Seed Fund'),
    look('_'.repeat(31)),
    look('Title: GP'),
    look(`Date: ${'_'.repeat(18)}`),
  ]).toEqual([
    [0, 120, 'center'],
    [60, 0, 'both'],
    [480, 120, undefined],
    [360, 0, undefined],
    [360, 60, undefined],
    [40, 0, undefined],
    [40, 120, undefined],
  ])
  expect(paragraphs.find((each) => each.includes('quoted'))).toMatch(/w:left="567" w:right="567"/)
  const lists = new Set(paragraphs.join('').match(/<w:numId w:val="\d+"\/>/g))
  expect(lists.size).toBe(2)
  expect(read('word/document.xml')).toContain('<w:pageBreakBefore/>')
  expect(read('word/numbering.xml')).toContain(
    '<w:lvlText w:val="(%1)"/><w:lvlJc w:val="left"/><w:pPr><w:ind w:left="720" w:hanging="360"/>',
  )
})

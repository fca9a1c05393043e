import { crc32, deflateSync } from 'node:zlib'
import * as docx from 'docx'
import { strToU8, zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { writeDocx } from '#lib/papers/writeDocx.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { toPaper } from '#lib/richText/toPaper.ts'
import { readWord } from './readWord.ts'

const { Paragraph, TableCell, TableRow, TextRun } = docx
const line = (text: string | docx.ParagraphChild[], options: docx.IParagraphOptions = {}) =>
  new Paragraph({ ...options, children: typeof text === 'string' ? [new TextRun(text)] : text })
const cell = (text: string, columnSpan = 1) => new TableCell({ columnSpan, children: [line(text)] })

/** A blue square, 40 pixels wide. */
function picture(): Buffer {
  const part = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data])
    const ends = Buffer.alloc(8)
    ends.writeUInt32BE(data.length)
    ends.writeUInt32BE(crc32(body), 4)
    return Buffer.concat([ends.subarray(0, 4), body, ends.subarray(4)])
  }
  const head = Buffer.from([0, 0, 0, 40, 0, 0, 0, 40, 8, 2, 0, 0, 0])
  const row = [0, ...Array.from({ length: 40 }, () => [30, 64, 175]).flat()]
  const rows = Buffer.from(Array.from({ length: 40 }, () => row).flat())
  return Buffer.concat([
    Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]),
    part('IHDR', head),
    part('IDAT', deflateSync(rows)),
    part('IEND', Buffer.alloc(0)),
  ])
}

/** A contract as people have them: every feature in it once. */
async function contract(): Promise<Uint8Array> {
  const levels = [0, 1].map((level) => ({
    level,
    format: docx.LevelFormat.DECIMAL,
    text: `%${level + 1}.`,
  }))
  const file = new docx.Document({
    numbering: { config: [{ reference: 'clauses', levels }] },
    footnotes: { 1: { children: [line('See annex A.')] } },
    sections: [
      {
        headers: { default: new docx.Header({ children: [line('Northwind Ltd')] }) },
        children: [
          line('Service Agreement', { heading: 'Title', alignment: 'center' }),
          line('Scope', { heading: 'Heading2' }),
          line(
            [
              new TextRun('The '),
              new TextRun({ text: 'Provider', bold: true }),
              new TextRun({ text: ' shall', italics: true }),
              new TextRun({ text: ' promptly', underline: {} }),
              new TextRun({ text: ' never', strike: true }),
              new TextRun({ text: ' deliver', highlight: 'yellow' }),
              new docx.FootnoteReferenceRun(1),
              new docx.ExternalHyperlink({
                link: 'https://example.com/terms',
                children: [new TextRun('terms')],
              }),
            ],
            { alignment: 'both' },
          ),
          line('First', { numbering: { reference: 'clauses', level: 0 } }),
          line('Inner', { numbering: { reference: 'clauses', level: 1 } }),
          line('Second', { numbering: { reference: 'clauses', level: 0 } }),
          line('Point', { bullet: { level: 0 } }),
          new docx.Table({
            rows: [
              new TableRow({ tableHeader: true, children: [cell('Item'), cell('Price')] }),
              new TableRow({ children: [cell('Design'), cell('€ 1,200')] }),
              new TableRow({ children: [cell('Payable within 30 days', 2)] }),
            ],
          }),
          line([
            new docx.ImageRun({
              type: 'png',
              data: picture(),
              transformation: { width: 80, height: 80 },
              altText: { name: 'Seal', description: 'Seal' },
            }),
          ]),
          line('Signatures', { heading: 'Heading3', pageBreakBefore: true }),
          line([new TextRun('Vienna,'), new TextRun({ text: 'in May', break: 1 })], {
            alignment: 'right',
          }),
        ],
      },
    ],
  })
  return docx.Packer.toBuffer(file)
}

/** What can be seen of a text, in short: `heading2 "Scope"`. */
function seen({ type, attrs = {}, content = [], text, marks = [] }: RichNode): string {
  if (type === 'text') return [...marks.map((mark) => mark.type), JSON.stringify(text)].join(' ')
  if (type === 'image') return `image ${attrs.width} ${attrs.alt}`
  const name = [
    `${type}${attrs.level ?? ''}`,
    attrs.textAlign,
    Number(attrs.colspan) > 1 && `over ${attrs.colspan}`,
  ]
  return `${name.filter(Boolean).join(' ')}(${content.map(seen).join(', ')})`
}

it('takes a Word file in and gives it out again with all that people see in it', async () => {
  const { content, warnings } = await readWord(await contract())
  const blocks = content.content!.map(seen)
  expect(blocks).toEqual([
    'heading1 center("Service Agreement")',
    'heading2("Scope")',
    'paragraph justify("The ", bold "Provider", italic " shall", underline " promptly", strike " never", highlight " deliver", "[1]", link "terms")',
    'orderedList(listItem(paragraph("First"), orderedList(listItem(paragraph("Inner")))), listItem(paragraph("Second")))',
    'bulletList(listItem(paragraph("Point")))',
    'table(tableRow(tableHeader(paragraph("Item")), tableHeader(paragraph("Price"))), tableRow(tableCell(paragraph("Design")), tableCell(paragraph("€ 1,200"))), tableRow(tableCell over 2(paragraph("Payable within 30 days"))))',
    'image 80 Seal',
    'pageBreak()',
    'heading3("Signatures")',
    'paragraph right("Vienna,", hardBreak(), "in May")',
    'horizontalRule()',
    'orderedList(listItem(paragraph("See annex A.")))',
  ])
  expect(warnings).toEqual([
    'Footnotes stand at the end of the text.',
    'Headers and footers are left out.',
  ])

  const written = await writeDocx(toPaper(content, { title: 'Service Agreement' }))
  const again = await readWord(written)
  expect(again.content.content!.map(seen)).toEqual(blocks)
})

it('takes back to-dos, merged cells, quotes and centred pictures as they were written', async () => {
  const p = (text: string): RichNode => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const box = (type: string, attrs: RichNode['attrs'], ...content: RichNode[]): RichNode => ({
    type,
    attrs,
    content,
  })
  const one = { colspan: 1, rowspan: 1 }
  const src = `data:image/png;base64,${picture().toString('base64')}`
  const content = [
    {
      type: 'taskList',
      content: [
        box('taskItem', { checked: true }, p('Sent')),
        box('taskItem', { checked: false }, p('Signed')),
      ],
    },
    {
      type: 'table',
      content: [
        { type: 'tableRow', content: [box('tableHeader', { colspan: 3, rowspan: 1 }, p('Fees'))] },
        {
          type: 'tableRow',
          content: [
            box('tableCell', { colspan: 2, rowspan: 2 }, p('Design')),
            box('tableCell', one, p('Q1')),
          ],
        },
        { type: 'tableRow', content: [box('tableCell', one, p('Q2'))] },
        {
          type: 'tableRow',
          content: ['Test', 'Q3', 'Q4'].map((text) => box('tableCell', one, p(text))),
        },
      ],
    },
    { type: 'blockquote', content: [p('As agreed')] },
    { type: 'image', attrs: { src, alt: 'Seal', width: 80, align: 'center' } },
  ]
  const file = await writeDocx(toPaper({ type: 'doc', content }, { title: 'Fees' }))
  expect((await readWord(file)).content.content).toEqual(content)
})

it('keeps the numbers by which a contract refers to its clauses', async () => {
  const levelsOf = (...texts: string[]) =>
    texts.map((text, level) => ({
      level,
      text,
      format: text === '(%3)' || text === '%1)' ? ('lowerLetter' as const) : ('decimal' as const),
    }))
  const item = (text: string, reference: string, level = 0, instance = 0) =>
    line(text, { numbering: { reference, level, instance } })
  const file = new docx.Document({
    numbering: {
      config: [
        { reference: 'clauses', levels: levelsOf('%1.', '%1.%2', '(%3)') },
        { reference: 'steps', levels: levelsOf('%1.') },
        { reference: 'letters', levels: levelsOf('%1)') },
      ],
    },
    sections: [
      {
        children: [
          line('Scope', { heading: 'Heading1', numbering: { reference: 'clauses', level: 0 } }),
          line('Term', { heading: 'Heading1', numbering: { reference: 'clauses', level: 0 } }),
          item('Begins', 'clauses', 1),
          item('at once', 'clauses', 2),
          item('Ends', 'clauses', 1),
          item('one', 'steps'),
          line('between'),
          item('two', 'steps'),
          item('one anew', 'steps', 0, 1),
          item('first letter', 'letters'),
        ],
      },
    ],
  })
  const { content } = await readWord(await docx.Packer.toBuffer(file))
  const shown = content.content!.map((node) => {
    const { start = 1, type = '1' } = node.attrs ?? {}
    return node.type === 'orderedList' ? `${type} from ${start}: ${seen(node)}` : seen(node)
  })
  expect(shown).toEqual([
    'heading1("1. ", "Scope")',
    'heading1("2. ", "Term")',
    'paragraph("2.1 ", "Begins")',
    'paragraph("(a) ", "at once")',
    'paragraph("2.2 ", "Ends")',
    '1 from 1: orderedList(listItem(paragraph("one")))',
    'paragraph("between")',
    '1 from 2: orderedList(listItem(paragraph("two")))',
    '1 from 1: orderedList(listItem(paragraph("one anew")))',
    'a from 1: orderedList(listItem(paragraph("first letter")))',
  ])
})

/** A Word file with this text, as a hostile hand would write it. */
function written(body: string, parts: Record<string, string | Uint8Array> = {}): Uint8Array {
  const relations = (...all: [id: string, type: string, target: string][]) =>
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${all
      .map(
        ([id, type, target]) =>
          `<Relationship Id="${id}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/${type}" Target="${target}"/>`,
      )
      .join('')}</Relationships>`
  const files = {
    '[Content_Types].xml':
      '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="png" ContentType="image/png"/></Types>',
    '_rels/.rels': relations(['r1', 'officeDocument', 'word/document.xml']),
    'word/_rels/document.xml.rels': relations(['p1', 'image', 'media/a.png']),
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing" xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture"><w:body>${body}</w:body></w:document>`,
    ...parts,
  }
  return zipSync(
    Object.fromEntries(
      Object.entries(files).map(([name, part]) => [
        name,
        typeof part === 'string' ? strToU8(part) : part,
      ]),
    ),
  )
}

it('reads a text whose pictures lie elsewhere, and words marked by the ground behind them', async () => {
  const relations =
    '<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="p1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/image" Target="https://example.com/a.png" TargetMode="External"/></Relationships>'
  const body =
    '<w:p><w:r><w:drawing><wp:inline><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:link="p1"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r><w:r><w:rPr><w:shd w:val="clear" w:fill="FFFF00"/></w:rPr><w:t>Due</w:t></w:r><w:r><w:rPr><w:shd w:val="clear" w:fill="FFFFFF"/></w:rPr><w:t> now</w:t></w:r></w:p>'
  const read = await readWord(written(body, { 'word/_rels/document.xml.rels': relations }))
  expect(read.content.content!.map(seen)).toEqual(['paragraph(highlight "Due", " now")'])
  expect(read.warnings).toEqual(['Pictures that the file only links to are left out.'])
})

it('takes no longer over a file that was made to keep it busy', async () => {
  const drawn =
    '<w:p><w:r><w:drawing><wp:inline><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="p1"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>'
  const megabyte = { 'word/media/a.png': new Uint8Array(2 ** 20) }
  const { content, warnings } = await readWord(written(drawn.repeat(60), megabyte))
  expect(JSON.stringify(content).length).toBeLessThan(50 * 2 ** 20)
  expect(warnings.join()).toMatch(/too many pictures/)

  const clause =
    '<w:p><w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr></w:pPr><w:r><w:t>Fee</w:t></w:r></w:p>'
  const numbering =
    '<w:numbering xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:start w:val="900000000000"/><w:numFmt w:val="lowerRoman"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>'
  const counted = await readWord(written(clause, { 'word/numbering.xml': numbering }))
  expect(JSON.stringify(counted.content)).toContain('900000000000. ')

  const lines = 5000
  const bordered = `<w:p><w:pPr>${'<w:pBdr><w:bottom w:val="single"/>'.repeat(lines)}${'</w:pBdr>'.repeat(lines)}</w:pPr></w:p>`
  expect((await readWord(written(bordered))).content.content).toEqual([{ type: 'horizontalRule' }])
  const unended = written('<w:p><w:pPr><w:pBdr><w:bottom '.repeat(30_000))
  await expect(readWord(unended)).rejects.toThrow('can’t be read')
}, 20_000)

it('refuses what is no Word file', async () => {
  await expect(readWord(new TextEncoder().encode('%PDF-1.7'))).rejects.toMatchObject({
    code: 'unreadable_file',
  })
})

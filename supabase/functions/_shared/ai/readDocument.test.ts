import { deflateSync } from 'node:zlib'
import { PDFDocument, PDFName, PDFRawStream } from '@cantoo/pdf-lib'
import { jsPDF } from 'jspdf'
import { expect, it } from 'vitest'
import { workTime } from '../../../../tests/ground/workTime.ts'
import { readDocument } from './readDocument.ts'

const pdf = (draw: (page: jsPDF) => void) => {
  const page = new jsPDF()
  draw(page)
  return Buffer.from(page.output('arraybuffer'))
}
const read = (file: Buffer, type = 'application/pdf') => readDocument(file.toString('base64'), type)

it('reads the text of a PDF, and the pictures of a scanned one', async () => {
  const written = pdf((page) => page.text('Series A: 5,000,000 at 20,000,000 pre-money', 10, 10))
  expect(await read(written)).toEqual(['Series A: 5,000,000 at 20,000,000 pre-money'])

  const jpeg = Buffer.concat([Buffer.from([0xff, 0xd8, 0xff]), Buffer.alloc(30_000, 0x0a)])
  const scan = Buffer.concat([
    pdf((page) => page.text('Scanned by Acme', 10, 10)),
    Buffer.from('stream\r\n'),
    jpeg,
    Buffer.from('\r\nendstream'),
  ])
  const [text, { picture } = { picture: '' }] = (await read(scan)) as [string, { picture: string }]
  expect(text).toBe('Scanned by Acme')
  expect(picture).toBe(`data:image/jpeg;base64,${jpeg.toString('base64')}`)
})

it.each([
  ['an empty page', pdf(() => {}), 'application/pdf', 'unreadable_file'],
  ['a damaged file', Buffer.from('%PDF-1.7 nothing'), 'application/pdf', 'unreadable_file'],
  ['another kind', Buffer.from('a,b'), 'text/csv', 'unsupported_file'],
])('says so when it is given %s', async (_, file, type, code) => {
  await expect(read(file, type)).rejects.toMatchObject({ code })
})

it('reads what only its changes are locked for, and nothing that unpacks to hundreds of megabytes', async () => {
  const paper = await PDFDocument.load(pdf((page) => page.text('Taxi, 12.50', 10, 10)))
  paper.encrypt({ ownerPassword: 'secret', permissions: { modifying: false } })
  expect(await read(Buffer.from(await paper.save()))).toEqual(['Taxi, 12.50'])

  const once = deflateSync(Buffer.alloc(300_000_000, ' '))
  for (const [filters, packed] of [
    [['FlateDecode'], once],
    [['FlateDecode', 'FlateDecode'], deflateSync(once)],
  ] as const) {
    const bomb = await PDFDocument.create()
    const contents = PDFRawStream.of(bomb.context.obj({ Filter: [...filters] }), packed)
    bomb.addPage().node.set(PDFName.of('Contents'), bomb.context.register(contents))
    const began = workTime()
    await expect(read(Buffer.from(await bomb.save()))).rejects.toMatchObject({
      code: 'unreadable_file',
    })
    expect(workTime() - began).toBeLessThan(5000)
  }

  // Branches that each have the next one ten times lead to a million million pages.
  const branch = (_: unknown, i: number) =>
    `${i + 2} 0 obj<</Type/Pages/Count 1/Kids[${`${i + 3} 0 R `.repeat(10)}]>>endobj`
  const tree = [
    '%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj',
    ...Array.from({ length: 12 }, branch),
    '14 0 obj<</Type/Page/MediaBox[0 0 9 9]>>endobj',
    'trailer<</Size 15/Root 1 0 R>>\n%%EOF',
  ]
  await expect(read(Buffer.from(tree.join('\n')))).rejects.toMatchObject({
    code: 'unreadable_file',
  })
})

import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { describe, expect, it } from 'vitest'
import { inVisualOrder, levelsOf, mirror } from './direction.ts'
import { drawPdf } from './drawPdf.ts'
import { joinArabic } from './joinArabic.ts'
import type { Block } from './paper.ts'
import { readHtml } from './readHtml.ts'
import { findPages, writePdf } from './writePdf.ts'

/** The texts of each page, with where they begin in points from its top left corner. */
async function readPdf(bytes: Uint8Array) {
  const document = await getDocument({ data: bytes.slice() }).promise
  return Promise.all(
    Array.from({ length: document.numPages }, async (_, i) => {
      const page = await document.getPage(i + 1)
      const height = page.getViewport({ scale: 1 }).height
      const items = (await page.getTextContent()).items.flatMap((item) =>
        'str' in item && item.str.trim()
          ? [{ text: item.str, x: item.transform[4], y: height - item.transform[5] }]
          : [],
      )
      const links = (await page.getAnnotations()).map(({ url }) => url)
      return { items, links, text: items.map(({ text }) => text).join(' ') }
    }),
  )
}

const paragraphs = (count: number): Block[] =>
  Array.from({ length: count }, (_, i) => ({ kind: 'paragraph', text: `Paragraph ${i + 1}.` }))

describe('PDF', () => {
  it('repeats a table’s head, keeps each row whole and its totals beside a row', async () => {
    const rows = Array.from({ length: 90 }, (_, i) => [`Holder ${i}`, `first${i}\nsecond${i}`])
    const columns = [{ title: 'Name' }, { title: 'Shares' }]
    const { bytes } = await writePdf({
      title: 'Holders',
      blocks: [{ kind: 'table', columns, rows, totals: [['All', 'everything']] }],
    })
    const pages = await readPdf(bytes)
    expect(pages.length).toBeGreaterThan(2)
    for (const { text } of pages) {
      expect(text).toMatch(/^Name Shares Holder \d+/)
      expect(text.match(/first\d+/g)).toHaveLength(text.match(/second\d+/g)!.length)
    }
    expect(pages.flatMap(({ text }) => text.match(/Holder \d+/g))).toHaveLength(90)
  })

  it('goes on with a cell that is longer than a page', async () => {
    const words = Array.from({ length: 3000 }, (_, i) => `word${i}`)
    const { bytes } = await writePdf({
      title: 'Long',
      blocks: [{ kind: 'table', columns: [{}], rows: [[words.join(' ')]] }],
    })
    const text = (await readPdf(bytes)).map((page) => page.text).join(' ')
    expect(text.match(/word\d+/g)).toEqual(words)
  })

  it('says where each page begins without writing it', async () => {
    const lengths = Array.from({ length: 60 }, (_, i) => 40 + ((i * 37) % 90))
    const blocks = lengths.map(
      (length, i): Block => ({
        kind: 'paragraph',
        text: Array.from({ length }, (_, n) => ({ text: `w${i * 1000 + n} `, at: i * 1000 + n })),
        indent: i % 3,
      }),
    )
    const paper = { title: 'Brief', header: {}, footer: {}, blocks }
    const { pages, starts } = await findPages(paper)
    const printed = await readPdf((await writePdf(paper)).bytes)
    expect(pages).toBeGreaterThan(5)
    expect(starts.map((at) => `w${at}`)).toEqual(
      printed.slice(1).map(({ text }) => text.match(/w\d+/)?.[0]),
    )
    expect(printed.length).toBe(pages)
  })

  it('keeps all signatures on one page and tells where they are', async () => {
    // From page to page, whatever stands above them.
    for (const count of [20, 25, 28, 31]) {
      const { bytes, signing } = await writePdf({
        title: 'Agreement',
        blocks: [
          ...paragraphs(count),
          { kind: 'heading', level: 2, text: 'Signatures' },
          {
            kind: 'signatures',
            parties: [{ heading: 'The Company', name: 'Ann Lee' }, { name: 'Łukasz Žižka' }, {}],
          },
        ],
      })
      expect(new Set(signing.map(({ page }) => page)).size).toBe(1)
      expect(signing.filter(({ field }) => field === 'signature')).toHaveLength(3)
      const page = (await readPdf(bytes))[signing[0]!.page - 1]!
      expect(page.text).toContain('Signatures')
      const name = signing.find(({ party, field }) => party === 1 && field === 'name')!
      const written = page.items.find(({ text }) => text === 'Łukasz Žižka')!
      expect(written.x).toBeCloseTo(name.x, 1)
      expect(written.y).toBeGreaterThan(name.y)
      expect(written.y).toBeLessThan(name.y + name.height)
    }
  })

  it('writes every currency and script that it has letters for, and names what it has not', async () => {
    const signs = String.fromCharCode(...Array.from({ length: 33 }, (_, i) => 0x20a0 + i))
    const known = `$£¥¢ ${signs} Łódź Đặng Ünal Їжак Ελληνικά خيارات الأسهم שלום`
    const { bytes, unwritten } = await writePdf({
      title: 'Signs',
      blocks: [
        { kind: 'paragraph', text: known },
        { kind: 'paragraph', text: 'For 𓀀𓁐.' },
        { kind: 'paragraph', text: 'Off 🚀 we go, 👩🏽‍💻👍🏽 to 🇳🇴 ❤️!' },
      ],
    })
    expect(unwritten).toEqual(['𓀀', '𓁐'])
    const [page] = await readPdf(bytes)
    expect(page!.text).toContain('For [?].')
    expect(page!.text).toContain('الأسهم')
    for (const sign of signs) expect(page!.text).toContain(sign)
  })

  it('writes names from everywhere, so that they can be found and copied', async () => {
    const names = [
      '株式会社𠮷野家',
      '张伟 陳鎮濤',
      '김민준',
      'น้ำผึ้ง ที่ปรึกษา',
      'राजेश क्षत्रिय',
      'রহিম উদ্দিন',
      'முத்துக்குமார்',
      'Արամ ნინო',
      'សុខ សុភា',
      'كـــشف حساب',
    ]
    const { bytes, unwritten } = await writePdf({
      title: 'Names',
      blocks: names.flatMap((text) => [
        { kind: 'paragraph', text },
        { kind: 'heading', level: 2, text },
      ]),
    })
    expect(unwritten).toEqual([])
    const [page] = await readPdf(bytes)
    // This reader takes each sign for itself, so that syllables come out of order.
    const text = page!.text.replaceAll(' ', '')
    for (const name of ['野家', '张伟陳鎮濤', '김민준', 'كـــشف']) expect(text).toContain(name)
  })

  it('draws to the millimetre', async () => {
    let width = 0
    const { bytes } = await drawPdf({ title: 'Drawn', face: 'sans' }, (sheets) => {
      width = sheets.text('Ann Lee', 14, 20, { size: 11, bold: true })
      sheets.text('(founder)', 14 + width + 2, 20, { size: 8 })
      sheets.addPage()
      sheets.text('right', 129, 40, { align: 'end' })
    })
    const [first, second] = await readPdf(bytes)
    const millimetres = (points: number) => (points / 72) * 25.4
    expect(first!.items.map(({ x, y }) => [millimetres(x), millimetres(y)])).toEqual([
      [expect.closeTo(14, 2), expect.closeTo(20, 2)],
      [expect.closeTo(16 + width, 2), expect.closeTo(20, 2)],
    ])
    expect(millimetres(second!.items[0]!.x)).toBeLessThan(125)
  })
})

it.each([
  // Text as it is written, and as it stands from left to right.
  ['The אבג (UK) Ltd', false, 'The גבא (UK) Ltd'],
  ['אבג (UK) דהו', true, 'והד (UK) גבא'],
  ['שווי 1,250.50 USD, 12/03', true, 'USD, 12/03 1,250.50 יווש'],
  ['سعر 12/03', true, '12/03 رعس'],
  ['a אב 12 גד b', false, 'a דג 12 בא b'],
])('orders %j', (text, rightToLeft, expected) => {
  const letters = [...text]
  const levels = levelsOf(letters, rightToLeft)
  const line = letters.map((letter, i) => ({ letter, level: levels[i]! }))
  const shown = inVisualOrder(line).map(({ letter, level }) =>
    level % 2 ? mirror(letter) : letter,
  )
  expect(shown.join('')).toBe(expected)
})

it('joins Arabic letters with their neighbours', () => {
  const [alone, final, initial, medial] = [0, 1, 2, 3]
  const shapes = (word: string) => joinArabic([...word]).map((shape) => shape.charCodeAt(0) & 3)
  expect(shapes('محمد')).toEqual([initial, medial, medial, final])
  expect(shapes('دار')).toEqual([alone, alone, alone])
  // A vowel sign lies between letters without parting them; a non-joiner parts them.
  expect(shapes('بَب')).toEqual([initial, alone, final])
  expect(shapes('بی\u200cبی').filter((_, i) => i !== 2)).toEqual([initial, final, initial, final])
})

it.each<[html: string, blocks: unknown[]]>([
  [
    '<h1>Award</h1><p>For <b>{{name}}</b> &amp; family<br>',
    [
      { kind: 'heading', level: 1, text: [{ text: 'Award' }] },
      {
        kind: 'paragraph',
        text: [
          { text: 'For ' },
          { text: '<i>Ann</i>', bold: true },
          { text: ' & family' },
          { text: '\n' },
        ],
      },
    ],
  ],
  [
    '<ol><li><p>One</p></li><li>Two<ul><li>a<li>b</ul></ol>after',
    [
      {
        kind: 'list',
        marks: 'numbers',
        items: [
          [{ text: 'One' }],
          [
            { kind: 'paragraph', text: [{ text: 'Two' }] },
            { kind: 'list', marks: 'bullets', items: [[{ text: 'a' }], [{ text: 'b' }]] },
          ],
        ],
      },
      { kind: 'paragraph', text: [{ text: 'after' }] },
    ],
  ],
  [
    '<!-- note --><style>p{}</style><table><tr><th>H</th></tr><tr><td>1 < 2</td></tr></table>',
    [
      {
        kind: 'table',
        columns: [{ title: [{ text: 'H' }] }],
        rows: [[[{ text: '1 ' }, { text: '<' }, { text: ' 2' }]]],
      },
    ],
  ],
])('reads %s', (html, blocks) => {
  expect(readHtml(html, (text) => text.replace('{{name}}', '<i>Ann</i>'))).toEqual(blocks)
})

/*
 * Follows templates from their stored form to finished documents: values are checked and filled
 * in, the result is written as PDF, Word and HTML, and the files are opened again to compare their
 * text. Other tests cover the work around this, namely sections, differences between versions,
 * validation patterns, and spreadsheet rows that each become a document. Small builders make the
 * rich text nodes, and several tests share one letter with its registry. Nothing is mocked, so a
 * failure may come from any of the modules in the chain.
 */
import { unzipSync } from 'fflate'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it } from 'vitest'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { readRecords } from '#lib/tables/records.ts'
import { isQuickPattern, validateTemplateContext } from '#lib/templates/checkValues.ts'
import { diffTemplateVersions } from '#lib/templates/diffVersions.ts'
import { fillTemplate, formatsOf, readRegistry } from '#lib/templates/fillTemplate.ts'
import { renderTemplateHtml } from '#lib/templates/html.ts'
import { docToSections, sectionsToDoc } from '#lib/templates/sections.ts'
import { untouched } from '#lib/templates/variable.ts'
import { bulkFields, bulkRow, bulkTitle } from '../runs/bulkRows.ts'
import { writeDocument } from './writeDocument.ts'

/**
 * Without marks, the property is left out altogether, because spreading `false` adds nothing.
 */
const words = (text: string, ...marks: string[]): RichNode => ({
  type: 'text',
  text,
  ...(marks.length > 0 && { marks: marks.map((type) => ({ type })) }),
})
/**
 * A variable as a node of its own, unlike {{key}} inside a text. The letter holds both forms, so
 * both ways of filling in are tested.
 */
const field = (key: string, format: string | null = null): RichNode => ({
  type: 'patternly_variable',
  attrs: { key, label: key, format },
})
const p = (...content: RichNode[]): RichNode => ({ type: 'paragraph', content })
const heading = (text: string, attrs: object = {}): RichNode => ({
  type: 'heading',
  attrs: { level: 2, ...attrs },
  content: [words(text)],
})
const item = (...content: RichNode[]): RichNode => ({ type: 'listItem', content })
const doc = (...content: RichNode[]): RichDocument => ({ type: 'doc', content })

/**
 * The letter also uses `name`, which is not registered here: it is filled in all the same, and is
 * not reported when it is missing.
 */
const registry = readRegistry([
  { key: 'salary', label: 'Salary', variable_type: 'currency', validation: { required: true } },
  { key: 'begins', label: 'Begins', variable_type: 'date' },
  { key: 'hours', label: 'Hours', variable_type: 'number', validation: { min: 1, max: 60 } },
])
/**
 * With these, 72500.5 is written as 72.500,50 € and 2027-03-01 as 01.03.2027.
 */
const german = formatsOf({ number_format: '1.234,56', date_format: 'dd.MM.yyyy' }, 'EUR')

const letter = doc(
  heading('Your pay', { sectionId: 'pay' }),
  p(
    words('Dear {{name}}, you earn '),
    field('salary'),
    words(' from '),
    field('begins'),
    words('.'),
  ),
  {
    type: 'orderedList',
    content: [
      item(p(words('Hours: '), field('hours')), p(words('as agreed'))),
      item(p(words('Leave', 'bold'))),
    ],
  },
  { type: 'blockquote', content: [p(words('“Welcome” & <b>good luck</b>'))] },
)

/**
 * Reads the HTML page and the XML of the Word file alike. Tags must go before entities are
 * decoded, or escaped text such as &lt;b&gt; would be taken for a tag. &amp; comes last, since
 * &amp;lt; would otherwise be decoded twice and end as <.
 */
const plain = (html: string) =>
  html
    .replace(/<style>.*?<\/style>|<title>.*?<\/title>/gs, '')
    .replace(/<[^>]+>/g, ' ')
    .replace(/&quot;/g, '"')
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&amp;/g, '&')
/** Words alone: each format has its own numbers before items and its own lines to sign on. */
const spoken = (text: string) =>
  text.replace(/\bPage \d+ of \d+|(?<![\d.])\d\.(?=\s)|_+|[\s\u00a0]+/g, '')

/**
 * Reads the text of a PDF back. The pages are read at the same time, but Promise.all gives them in
 * page order.
 */
async function pdfWords(bytes: Uint8Array): Promise<string> {
  const file = await getDocument({ data: bytes }).promise
  const pages = Array.from({ length: file.numPages }, async (_, i) => {
    // pdf.js counts pages from 1, the array from 0.
    const { items } = await (await file.getPage(i + 1)).getTextContent()
    // Items without `str` mark the structure of the content and carry no text.
    return items.map((each) => ('str' in each ? each.str : '')).join(' ')
  })
  return (await Promise.all(pages)).join(' ')
}

// The page is the measure here: its wording is checked directly, and the two other formats are
// then compared with it.
it('says the same in a PDF, a Word file and on a page', async () => {
  const values = { name: 'Jürgen Groß', salary: 72500.5, begins: '2027-03-01', hours: 38.5 }
  const { document: body, check } = fillTemplate(letter, registry, values, german)
  expect(check.ok).toBe(true)
  const parties = [{ key: 'employee', name: 'Jürgen Groß' }]
  const written = { title: 'Offer', language: 'de', body, parties }
  const html = plain(await (await writeDocument(written, 'html')).text())
  const bytes = async (format: 'pdf' | 'docx') =>
    new Uint8Array(await (await writeDocument(written, format)).arrayBuffer())
  // A Word file is a zip archive, and its main text lies in this entry.
  const word = new TextDecoder().decode(unzipSync(await bytes('docx'))['word/document.xml'])

  // Removed tags have left runs of spaces, and amounts hold a no-break space before the sign. \s
  // matches both, so one plain space is enough in the expected text.
  expect(html.replace(/\s+/g, ' ')).toContain(
    'Dear Jürgen Groß, you earn 72.500,50 € from 01.03.2027.',
  )
  // The <b> can only be found here if the page had escaped it, because `plain` removes real tags
  // first.
  expect(html).toContain('“Welcome” & <b>good luck</b>')
  expect(spoken(plain(word))).toBe(spoken(html))
  expect(spoken(await pdfWords(await bytes('pdf')))).toBe(spoken(html))
})

// Each format keeps the start elsewhere: HTML in an attribute, the PDF in the drawn number, and
// Word in an override in its numbering file, apart from the text.
it('counts a list from the number with which it begins, in each format', async () => {
  const list = { type: 'orderedList', attrs: { start: 3 }, content: [item(p(words('Third')))] }
  const written = { title: 'List', language: 'en', body: doc(list), parties: [] }
  const bytes = async (format: 'pdf' | 'docx') =>
    new Uint8Array(await (await writeDocument(written, format)).arrayBuffer())
  expect(await (await writeDocument(written, 'html')).text()).toContain('<ol start="3"><li>')
  expect(await pdfWords(await bytes('pdf'))).toMatch(/3\.\s+Third/)
  const numbers = new TextDecoder().decode(unzipSync(await bytes('docx'))['word/numbering.xml'])
  expect(numbers).toContain('<w:startOverride w:val="3"/>')
})

it('writes a switch as it stands in the form, touched or not', () => {
  const fields = readRegistry([
    { key: 'pets', label: 'Pets', variable_type: 'boolean' },
    { key: 'garden', label: 'Garden', variable_type: 'boolean', default_value: 'yes' },
  ])
  // Stands for a form that nobody has touched: the switch without a default must come out as No
  // instead of staying open, and the default 'yes' as Yes.
  const given = untouched([fields.pets!, fields.garden!])
  const text = doc(p(words('Pets: {{pets}}, garden: {{garden}}')))
  expect(fillTemplate(text, fields, given, german).text).toBe('Pets: No, garden: Yes')
})

// Markup is tried as text, as the address of a link, as the source of an image and as attributes
// of a heading, then also as the title and the language of the page.
it('runs and fetches nothing that a template holds', () => {
  const trap = doc(
    p(words('</title><script>alert(1)</script>')),
    p({
      type: 'text',
      text: 'here',
      marks: [{ type: 'link', attrs: { href: 'javascript:alert(1)' } }],
    }),
    { type: 'image', attrs: { src: 'https://spy.example/a.png' } },
    {
      type: 'heading',
      attrs: { level: '2 onclick=alert(1)', textAlign: '"><img src=x>' },
      content: [],
    },
  )
  const page = renderTemplateHtml(trap, { title: '</title><script>', language: '"><script>' })
  expect(page).not.toMatch(/<script|<img|javascript:|onclick|spy\.example/)
  // This content policy makes the browser refuse whatever the page does not expressly allow to
  // load.
  expect(page).toContain("default-src 'none'")
})

it('keeps the ids and clauses of sections whenever a text is opened and stored', () => {
  const stored = doc(
    heading('Pay', { sectionId: 'a', clauseId: 'c1', clauseSlug: 'pay' }),
    p(words('One')),
    heading('Leave', { sectionId: 'b' }),
  )
  const sections = docToSections(stored)
  expect(sections.map(({ id, clause_id, title }) => [id, clause_id, title])).toEqual([
    ['a', 'c1', 'Pay'],
    ['b', null, 'Leave'],
  ])
  // The way back must lose nothing: the sections, turned into a document and read again, are the
  // same, with their ids and clauses. A heading without a clause gives null.
  expect(docToSections(sectionsToDoc(sections))).toEqual(sections)
})

it('names what is wrong with values, and follows no pattern that never ends', () => {
  const faultsOf = (values: object) =>
    validateTemplateContext(letter, registry, values as never).issues.map(({ key }) => key)
  // Only the salary is required, so it alone is missed.
  expect(faultsOf({})).toEqual(['salary'])
  // A salary of 0 counts as given, while 61 hours exceed the maximum of 60.
  expect(faultsOf({ salary: 0, hours: 61 })).toEqual(['hours'])
  // In (a+)+ the same letters can be split between the inner and the outer repetition in many
  // ways, and a match that fails may have to try them all. Fixed counts and distinct alternatives
  // such as a|b leave a single reading.
  expect(['^[A-Z]{2}\\d+$', '(a|b)c', '(a+)+$', '(a|a)*b', '((a?)b)+'].map(isQuickPattern)).toEqual(
    [true, true, false, false, false],
  )
  // Nor one whose many parts could each be read in many ways.
  const slow = ['^a*a*a*a*b$', 'a*a*a*b', `^${'a?'.repeat(30)}b$`, `^${'(a|a)'.repeat(30)}b$`]
  expect(slow.filter(isQuickPattern)).toEqual([])
  // The check must not refuse too much either: these repeat parts as well, but each is kept apart
  // by a fixed character, a fixed count or distinct choices.
  const usual = [
    '^[^\\s@]+@[^\\s@]+\\.[^\\s@]+$',
    '^(?:\\d{4}-){3}\\d{4}$',
    '^(AG|BE|GE|TI|VD|ZH)$',
  ]
  expect(usual.filter(isQuickPattern)).toEqual(usual)
})

it('shows what a version says differently', () => {
  // The old version is a heading and one paragraph. Another paragraph in that place is therefore a
  // change, one beyond it an addition, and none at all a removal.
  const kindsOf = (after: RichDocument) =>
    diffTemplateVersions(doc(heading('Pay'), p(words('Old'))), after).map(({ kind }) => kind)
  expect(kindsOf(doc(heading('Pay'), p(words('New')), p(words('More'))))).toEqual([
    'equal',
    'changed',
    'added',
  ])
  expect(kindsOf(doc(heading('Pay')))).toEqual(['equal', 'removed'])
})

it('reads a list as German spreadsheets write it', () => {
  // The semicolon separates the cells because the comma is the decimal mark. 31.12.2027 can only
  // be read with the day first, as there is no month 31.
  const list = 'Name;Salary;Begins;Hours\nJörg;"72.500,50";31.12.2027;"38,5"\nEva;;;40'
  const table = readTableFile(new TextEncoder().encode(list), 'liste.csv')
  const [sheet] = table.sheets
  const fields = bulkFields(letter, registry, 'EUR')
  const match = matchColumns(sheet!.rows[0]!.map(String), fields)
  const { records, problems } = readRecords(sheet!.rows, {
    fields,
    match,
    conventions: settleConventions(sheet!.rows, {}),
    headerRow: 0,
  })
  expect(problems).toEqual([])
  // Rows are counted from 1 with the header included, so Jörg is in row 2. Eva's empty cells give
  // no value and are not reported as problems.
  expect(records.map((record) => bulkRow(record, registry, 'Offer – {{name}}', german))).toEqual([
    {
      row: 2,
      row_data: { name: 'Jörg', salary: 72500.5, begins: '2027-12-31', hours: 38.5 },
      context_values: { name: 'Jörg', salary: 72500.5, begins: '2027-12-31', hours: 38.5 },
      document_title: 'Offer – Jörg',
    },
    {
      row: 3,
      row_data: { name: 'Eva', hours: 40 },
      context_values: { name: 'Eva', hours: 40 },
      document_title: 'Offer – Eva',
    },
  ])
})

it('refuses amounts of another currency in a list, and leaves no switch or choice open', () => {
  const fields = readRegistry([
    { key: 'pay', label: 'Pay', variable_type: 'currency' },
    { key: 'fee', label: 'Fee', variable_type: 'currency' },
    { key: 'car', label: 'Car', variable_type: 'boolean' },
    {
      key: 'site',
      label: 'Site',
      variable_type: 'enum',
      enum_options: [{ value: 'zrh', label: 'Zürich' }],
    },
  ])
  // `pay` names no currency and takes the EUR of the list, while `fee` asks for US dollars in its
  // own format.
  const text = doc(p(words('{{pay}} {{car}} {{site}} '), field('fee', 'currency:usd')))
  const rows = [
    ['Pay', 'Fee', 'Car', 'Site'],
    ['€ 500', '$ 70', 'x', 'zürich'],
    ['$ 500', '$ 70', '', ''],
    ['500', '70', '', ''],
  ]
  const wanted = bulkFields(text, fields, 'EUR')
  expect(bulkTitle('Letter', text, fields)).toBe('Letter')
  const named = readRegistry([{ key: 'kind', label: 'Kind', variable_type: 'string' }])
  // The string variable `kind` goes into the title as a placeholder, to be filled in for each row.
  // `salary` is not in this registry and is passed over.
  expect(bulkTitle('Brief', doc(p(field('salary'), field('kind'))), named)).toBe('Brief – {{kind}}')
  const { records, problems } = readRecords(rows, {
    fields: wanted,
    match: matchColumns(rows[0]!, wanted),
    conventions: { decimal: '.', dayOrder: 'day-first' },
    headerRow: 0,
  })
  // '$ 500' is refused for `pay`, yet '$ 70' in the same row suits `fee`. The refused row yields
  // no record, so only rows 2 and 4 become documents below.
  expect(problems).toEqual([{ row: 3, field: 'Pay', text: '$ 500', reason: 'Not in EUR' }])
  const inGerman = formatsOf({ number_format: '1.234,56' }, 'EUR', 'de')
  const documents = records.map((record) => {
    const { row, context_values } = bulkRow(record, fields, 'Pay', inGerman)
    return [row, fillTemplate(text, fields, context_values, inGerman).text]
  })
  // Amounts without a sign take the currency of their field: 500 becomes euros and 70 dollars. An
  // 'x' turns the switch on and an empty cell turns it off, and 'zürich' finds its option by the
  // label despite the small letter.
  expect(documents).toEqual([
    [2, '500,00\u00a0€ Ja zrh 70,00\u00a0$'],
    [4, '500,00\u00a0€ Nein [site] 70,00\u00a0$'],
  ])
})

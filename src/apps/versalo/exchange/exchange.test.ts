/*
 * Checks the exchange formats on small texts held in memory, without a database or files. Exports
 * are compared with the exact text they should give, while returned XLIFF files, memories and
 * glossaries are also written and read back. Further tests pin down how a returned file or a newer
 * version finds its way to the segments that are there. `segment` makes the rows for the export
 * and return tests.
 */
import { expect, it } from 'vitest'
import type { Segment } from '../records/segments.ts'
import { exportJson, exportPo, exportXliff12, exportXliff21, exportYaml } from './exportFormats.ts'
import { nameIn } from './exports.ts'
import { isNewerVersion, withFormer } from './formerTexts.ts'
import { returnedChanges } from './returnedChanges.ts'
import { matchReimportUnits, parseXliffForReimport } from './returnedFile.ts'
import { buildTbx, type GlossaryRow, parseTbx } from './tbx.ts'
import { buildTmx, parseTmx } from './tmx.ts'

/**
 * An empty key gives a segment without tags. `more` is spread last and so wins over the defaults.
 * The fixed `updated_at` lets a test place an export before or after it.
 */
const segment = (number: number, key: string, target_text: string, more: Partial<Segment> = {}) =>
  ({
    id: `s${number}`,
    segment_number: number,
    source_text: `Source ${number}`,
    target_text,
    status: 'draft',
    match_percent: 0,
    notes: null,
    tags: key ? [key] : [],
    word_count: 2,
    updated_at: '2027-01-01T10:00:00Z',
    ...more,
  }) as Segment

it('writes keys as they nest, whatever they are called', () => {
  const home = segment(1, 'home', 'Start')
  const title = segment(2, 'home.title', 'Titel')
  // 'home' is both a text and the parent of 'home.title', and JSON can't hold both under one key.
  // The one that comes later wins, so the two orders give different results.
  expect(exportJson([title, home])).toBe('{\n  "home": "Start"\n}')
  expect(exportJson([home, title])).toBe('{\n  "home": {\n    "title": "Titel"\n  }\n}')
  // With `false` the dots stay part of the key, and both texts survive.
  expect(exportJson([home, title], false)).toBe('{\n  "home": "Start",\n  "home.title": "Titel"\n}')
  // A segment without a key is called by its number. `__proto__` has to come out as an ordinary
  // key; a plain assignment to an object would set its prototype, and the text would be lost.
  expect(exportJson([segment(7, '', 'x'), segment(8, '__proto__.a', 'y')])).toBe(
    '{\n  "segment_7": "x",\n  "__proto__": {\n    "a": "y"\n  }\n}',
  )
  // Except for the first, these need quotes: bare, 'a: b' would read as a mapping, 'no' as a
  // boolean in YAML 1.1 and '12' as a number, and ' x' would lose its space.
  const yaml = ['plain words', 'a: b', '', 'no', '12', ' x', 'say "a"\n'].map((text, i) =>
    segment(i, `k${i}`, text),
  )
  expect(exportYaml(yaml)).toBe(
    'k0: plain words\nk1: "a: b"\nk2: ""\nk3: "no"\nk4: "12"\nk5: " x"\nk6: "say \\"a\\"\\n"\n',
  )
})

it('calls a translated file by its language', () => {
  // An ending in the source language is replaced, region included, so 'shop_en_GB' becomes
  // 'shop_de'. 'log-in' has no such ending and gets '.de' added. A name that already tells the
  // target, like 'messages.de_AT', stays.
  const names = ['en', 'en-US', 'shop_en_GB', 'shop', 'log-in', 'de', 'messages.de_AT', 'EN']
  expect(names.map((name) => nameIn('de', name, 'en'))).toEqual([
    'de',
    'de',
    'shop_de',
    'shop.de',
    'log-in.de',
    'de',
    'messages.de_AT',
    'de',
  ])
})

it('writes XLIFF and PO that others can read', () => {
  // Holds what each format has to treat: markup, quotes, a line break, and a control character
  // that XML 1.0 doesn't allow. XLIFF 1.2 drops that character, while PO keeps it.
  const marked = segment(1, 'k', '<b>"x"</b>\u0001\n', {
    match_percent: 80,
    notes: 'One\nmsgid "x"',
  })
  expect(exportXliff12([marked], 'en', 'de', 'a.json')).toContain(
    '<target state="new">&lt;b&gt;&quot;x&quot;&lt;/b&gt;\n</target>',
  )
  const newer = exportXliff21([marked, segment(2, '', '')], 'en', 'de', 'a.json')
  expect(newer).toContain('<segment state="translated">')
  // One group for two segments, since the second has no key, note or match to tell of.
  expect(newer.match(/mda:metaGroup category/g)).toHaveLength(1)
  // Each line of the note needs its own '#.', or its second line would read as the start of
  // another entry.
  expect(exportPo([marked], 'en', 'de', 'a')).toContain(
    '#. Segment 1\n#. One\n#. msgid "x"\n#: k\nmsgid "Source 1"\nmsgstr "<b>\\"x\\"</b>\u0001\\n"\n',
  )
})

it('reads what other tools make of a sentence', () => {
  // Both units are split into sentences. The first has the space between them as an `ignorable`,
  // so it is joined with it; the second has none and gives 'One.Two.'. Its second sentence has no
  // translation, so the whole unit counts as 'new' although the first sentence is final.
  const { units } = parseXliffForReimport(`<xliff version="2.1" trgLang="de"><file id="f">
    <unit id="s1"><segment state="final"><source>One.</source><target>Eins.</target></segment>
      <ignorable><source> </source></ignorable>
      <segment state="final"><source>Two.</source><target>Zwei.</target></segment></unit>
    <unit id="s2"><segment state="final"><source>One.</source><target>Eins.</target></segment>
      <segment><source>Two.</source></segment></unit></file></xliff>`)
  expect(units).toMatchObject([
    { source: 'One. Two.', target: 'Eins. Zwei.', state: 'final' },
    { source: 'One.Two.', target: 'Eins.', state: 'new' },
  ])
  // What only resembles a text is no translation of it.
  const other = '<alt-trans><source>Oh</source><target>Ach</target></alt-trans>'
  // The `alt-trans` stands inside the unit, so a search through all descendants would take 'Ach'
  // for its translation.
  const older = `<xliff><file><trans-unit id="s1"><source>Hi</source>${other}</trans-unit></file></xliff>`
  expect(parseXliffForReimport(older).units).toMatchObject([{ source: 'Hi', target: '' }])
})

it('notes that a proposal was found right, and what was said to it', () => {
  const match = { segmentId: 's1', targetText: 'Alt', state: 'final', note: 'Good' }
  // The text is the same as before, so `target_text` isn't among the changes. The final state
  // still lifts the draft to 'translated', and the note comes along.
  const { changed } = returnedChanges([match], [segment(1, '', 'Alt')], undefined)
  expect([...changed]).toEqual([['s1', { notes: 'Good', status: 'translated' }]])
  // A table's own ends of lines don't survive in XML.
  const lines = { segmentId: 's1', targetText: 'A\nB', state: 'final' }
  // The table has '\r\n' where the file has '\n'. That difference alone mustn't count as a change,
  // and a confirmed segment gains nothing from the final state.
  const done = { ...segment(1, '', 'A\r\nB'), status: 'confirmed' as const }
  expect(returnedChanges([lines], [done], undefined).changed.size).toBe(0)
})

it('takes a returned file in, but for what was written here since it went out', () => {
  // Four cases: the first is untouched, the second was changed on 3 January, after the export of
  // the 2nd, the third is locked, and the fourth loses its id in the file below.
  const segments = [1, 2, 3, 4].map((number) => segment(number, '', `Alt ${number}`))
  segments[1]!.updated_at = '2027-01-03T10:00:00Z'
  segments[2]!.status = 'locked'
  // Each translation comes back changed. The fourth unit has an id that no segment has, so only
  // its source text can lead it to 's4'.
  const sent = exportXliff12(segments, 'en', 'de', 'a')
    .replaceAll('Alt', 'Neu')
    .replace('id="s4"', 'id="other"')
  // The added unit fits neither by id nor by source text and has to end up in `unmatched`.
  const file = parseXliffForReimport(
    `${sent.replace('</body>', '<trans-unit id="x"><source>?</source></trans-unit></body>')}`,
  )
  const { matched, unmatched } = matchReimportUnits(file, segments)
  expect(matched.map(({ segmentId }) => segmentId)).toEqual(['s1', 's2', 's3', 's4'])
  expect(unmatched).toHaveLength(1)
  const { changed, stays } = returnedChanges(matched, segments, '2027-01-02T10:00:00Z')
  expect([...changed]).toMatchObject([
    ['s1', { target_text: 'Neu 1' }],
    ['s4', { target_text: 'Neu 4' }],
  ])
  // The second and the third stay: one is newer than the export, the other locked.
  expect(stays).toBe(2)
  expect(() => parseXliffForReimport('<a/>')).toThrow('No <file> element found in XLIFF')
})

it('gives each of the same words its own translation when the file has a newer version since', () => {
  const open = (id: string, target: string) => ({ id, source: 'Open', target, state: 'final' })
  // The ids are those of the former version and fit no segment, so the match has to go by the
  // words. The space at the end of 'Open ' mustn't hinder it.
  const units = [open('old1', 'Öffnen'), open('old2', 'Offen')]
  const segments = ['new1', 'new2'].map((id) => ({ id, source_text: 'Open ' }))
  const textsOf = (some: typeof units) =>
    matchReimportUnits({ units: some }, segments).matched.map((each) => [
      each.segmentId,
      each.targetText,
    ])
  // Same words are paired in their order, so the second translation isn't lost to the first.
  expect(textsOf(units)).toEqual([
    ['new1', 'Öffnen'],
    ['new2', 'Offen'],
  ])
  // With one unit for two segments of the same words, the last of them gets it and the other gets
  // nothing.
  expect(textsOf(units.slice(0, 1))).toEqual([['new2', 'Öffnen']])
})

it('finds what a newer version of a file goes on with', () => {
  // The id is the key itself, so the expected `former` values below can be read as keys.
  const was = (number: number, key: string, source_text: string) => ({
    id: key,
    segment_number: number,
    plural_form: 0,
    source_text,
    context_before: null,
    tags: [key],
  })
  const is = (number: number, key: string, source: string) => ({
    number,
    source,
    tags: [key],
    words: 1,
    chars: 1,
  })
  const former = [
    was(1, 'title', 'Welcome'),
    was(2, 'open', 'Open'),
    was(3, 'menu.open', 'Open'),
    was(4, 'hint', 'The register is kept by the company.'),
    was(5, 'gone', 'Good bye'),
  ]
  const units = [
    is(1, 'home.title', 'Welcome'),
    is(2, 'menu.open', 'Open'),
    is(3, 'added', 'Open'),
    is(4, 'hint', 'The register is kept by the board.'),
    is(5, 'gone', 'Print'),
    is(6, 'third', 'Open'),
  ]
  // Only German has former segments. The first six results are the units with what German goes on
  // with; the rest are for French.
  const found = withFormer(units, ['de', 'fr'], new Map([['de', former]]))
  // 'home.title' is found by its text despite the new key, and 'menu.open' by both. 'added' takes
  // the 'Open' that is left, so nothing remains for 'third'. 'hint' keeps its key and six of its
  // seven words, about 86 percent. 'gone' keeps its key too, but its text has nothing in common
  // with the former one.
  expect(found.slice(0, 6).map((unit) => [unit.former, unit.percent])).toEqual([
    ['title', undefined],
    ['menu.open', undefined],
    ['open', undefined],
    ['hint', 86],
    [undefined, undefined],
    [undefined, undefined],
  ])
  const texts = (list: readonly { source?: string; source_text?: string }[]) =>
    list.map(({ source, source_text }) => source ?? source_text ?? '')
  expect(isNewerVersion(texts(units), texts(former))).toBe(true)
  // One text in common out of five doesn't make it a newer version.
  expect(isNewerVersion(['Other', 'texts', 'Open', 'of', 'another'], texts(former))).toBe(false)
  // A language without former segments gets units of its own, marked by `only` and with nothing to
  // go on from.
  expect(found.slice(6).every((unit) => unit.only === 'fr' && !unit.former)).toBe(true)
})

it('reads and writes memories', () => {
  // A variant is written as two letters of language, a space and the text. The added '-XX' checks
  // that the region is dropped in reading.
  const unit = (...variants: string[]) =>
    `<tu>${variants.map((variant) => `<tuv xml:lang="${variant.slice(0, 2)}-XX"><seg>${variant.slice(3)}</seg></tuv>`).join('')}</tu>`
  const file = `<tmx version="1.4"><header srclang="en"/><body>${[
    unit('de Hallo', 'en Hello <bpt i="1">b</bpt>', 'fr Salut'),
    unit('de Ja', 'fr Oui'),
    unit('en a', 'en b'),
    unit('en a', 'de  '),
  ].join('')}</body></tmx>`
  // The header's 'en' is the source wherever a unit has it, even in second place, and pairs with
  // each other language. Without it the first variant is the source, as in 'de Ja'. Two variants
  // of one language, or a blank translation, give no entry. The tag inside the sentence goes, but
  // its text stays.
  expect(parseTmx(file)).toEqual([
    { source_language: 'en', target_language: 'de', source_text: 'Hello b', target_text: 'Hallo' },
    { source_language: 'en', target_language: 'fr', source_text: 'Hello b', target_text: 'Salut' },
    { source_language: 'de', target_language: 'fr', source_text: 'Ja', target_text: 'Oui' },
  ])
  const entries = [
    { source_language: 'en', target_language: 'de', source_text: 'a < "b"', target_text: 'c & d' },
  ]
  const written = buildTmx(entries, 'en', new Date('2027-01-02T03:04:05.678Z'))
  // The time comes back in the short form of TMX, without the milliseconds.
  expect(parseTmx(written)).toEqual([{ ...entries[0], created_at: '20270102T030405Z' }])
  // A memory of both directions comes back with both.
  const back = { source_language: 'de', target_language: 'en', source_text: 'c', target_text: 'a' }
  // The second entry runs from German to English although the header says 'en', so its direction
  // has to be told by the unit itself.
  expect(parseTmx(buildTmx([...entries, back], 'en'))[1]).toMatchObject(back)
  expect(() => parseTmx('<tmx>')).toThrow(/^Invalid TMX file: /)
})

it('reads both forms of glossaries, and folds rows back into concepts', () => {
  // Two rows that share source term, definition and category, so they are one concept with
  // translations into two languages.
  const rows: GlossaryRow[] = ['de', 'fr'].map((target_language) => ({
    source_language: 'en',
    target_language,
    source_term: 'share',
    target_term: `share-${target_language}`,
    definition: 'A part',
    category: 'law',
    is_forbidden: target_language === 'fr',
  }))
  const written = buildTbx(rows, { title: 'A & B' })
  expect(written.match(/<termEntry/g)).toHaveLength(1)
  // English, which both rows share, is written once, next to German and French.
  expect(written.match(/<langSet/g)).toHaveLength(3)
  const read = parseTbx(written)
  // Each of the three languages is read as a source for the other two: 3 × 2 = 6 rows.
  expect(read).toHaveLength(6)
  expect(read).toContainEqual(expect.objectContaining(rows[1]!))
  const newer = `<tbx><conceptEntry><langSec xml:lang="en"><termSec><term>a</term></termSec><termSec><term>b</term></termSec></langSec><langSec xml:lang="de-AT"><term>c</term></langSec></conceptEntry></tbx>`
  // Two English terms and one German term make two pairs, and both directions make four.
  expect(parseTbx(newer)).toHaveLength(4)
})

/*
 * Checks reading and writing of translated files by passing small files as bytes through
 * `parseSource` and `writeTranslated`, for JSON, ARB, YAML, PO, XLIFF, CSV and plain text. Many
 * tests go through `through`, which parses a file, builds a translation for its segments under
 * `segmentKey`, writes it and hands back texts, result and parsed file. The others build the map
 * themselves, mostly to set drafts or to control the bytes. Expected results are compared as whole
 * strings where possible, so that a change to anything beside the translation shows.
 */
import { expect, it } from 'vitest'
import { kindOfSource, parseSource, type SourceOptions, writeTranslated } from './readSource.ts'
import { segmentKey, type Translation } from './sourceFile.ts'
import { unitsOf } from './units.ts'

const bytesOf = (text: string) => new TextEncoder().encode(text)
/**
 * This decoder drops a byte order mark at the start, so results where the mark matters are decoded
 * in another way.
 */
const textOf = (bytes: Uint8Array) => new TextDecoder().decode(bytes)

/** What a file holds, and what it becomes with these translations. */
function through(
  name: string,
  text: string,
  words: Record<string, string>,
  language = 'de',
  options?: SourceOptions,
) {
  const file = parseSource(name, bytesOf(text), options)
  const all = new Map<string, Translation>()
  for (const { segment_number, source_text, target_text, plural, isDraft } of file.segments) {
    // A file that names no target language counts as German here, the default of `language`. Only
    // in its own language do the translations that it brings along apply.
    const own = language === (file.target_language ?? 'de')
    // A plural gives one entry for each form that the file has. Any other text has form 0 alone,
    // whose key is the bare number.
    const texts = plural ? plural.targets : [own ? (target_text ?? '') : '']
    for (const [form, before] of texts.entries()) {
      // The first form is looked up by the source itself, later ones with their number behind it:
      // "%d file\n+1" is the second form of "%d file\n".
      const word = words[plural && form ? `${source_text}+${form}` : source_text]
      // An empty word counts as given, because `??` passes over undefined only, so a test can
      // empty a single form. Without a word the file's own translation stays, but plural forms in
      // another language become empty. As soon as any word is given, no segment is a draft any
      // more.
      all.set(segmentKey(segment_number, form), {
        text: word ?? (own || !plural ? before : ''),
        isDraft: isDraft && !Object.keys(words).length,
      })
    }
  }
  // `ignoreBOM` keeps the mark in the string, or the JSON file that begins with one could not come
  // back equal.
  const written = new TextDecoder('utf-8', { ignoreBOM: true }).decode(
    writeTranslated(name, bytesOf(text), all, language, options),
  )
  return { texts: file.segments.map(({ source_text }) => source_text), written, file }
}

/**
 * Three entries of this are texts. The one with an empty `msgid` is the header with language and
 * plural rule, and those after "#~" are no longer in use. Backslashes are doubled so that the file
 * holds "\n" as two signs.
 */
const po = `# Ann's catalogue
msgid ""
msgstr ""
"Content-Type: text/plain; charset=UTF-8\\n"
"Language: de\\n"
"Plural-Forms: nplurals=2; plural=(n != 1);\\n"

#. A command
#: main.c:12
msgctxt "menu"
msgid "Open"
msgstr "Öffnen"

#, fuzzy, c-format
msgid "%d file\\n"
msgid_plural "%d files\\n"
msgstr[0] "%d Datei\\n"
msgstr[1] "%d Dateien\\n"

msgid ""
"Two "
"lines\\n"
msgstr   "Zwei Zeilen\\n"

#~ msgid "Gone"
#~ msgstr "Weg"
`

/**
 * The units differ in their target: one is filled and has inline elements, one is closed in its
 * only tag, one is absent. The third source also has a "<1>" that is plain text and no element.
 */
const xliff = `<?xml version="1.0"?>
<xliff version="1.2" xmlns="urn:oasis:names:tc:xliff:document:1.2">
 <file source-language="en-US" target-language="de" original="a"><body>
  <trans-unit id="1">
    <source>Press <g id="1">here</g> &amp; wait<x id="2"/></source>
    <target state="final">Hier <g id="1">drücken</g><x id="2"/></target>
  </trans-unit>
  <trans-unit id="2"><source>Open</source><target/></trans-unit>
  <trans-unit id="3">
    <source>Is &lt;1> less?</source>
  </trans-unit>
 </body></file>
</xliff>`

it.each([
  ['a.json', '\uFEFF{ "home": {"title" : "Hi", "n": 3}, "list": ["One", ""] }\r\n'],
  [
    'a.yml',
    "en:  # the language\n  home:\n    title: 'It''s'   # said\n    long: |\n      Two\n      lines\n  flow: [a, b]\n  no: yes\n",
  ],
  ['a.po', po],
  ['a.xlf', xliff],
  ['a.csv', 'id;source;target\r\n1;"a ""b""";\r\n\r\n2;c;"d\r\ne"\r\n'],
  ['a.txt', '  One\r\n\r\n\tTwo  \n'],
])('gives %s back to the byte where nothing was translated', (name, text) => {
  // The top key of the YAML file is its language, which writing in German would rename. So it is
  // written in "en".
  const language = { 'a.yml': 'en' }[name] ?? 'de'
  const { written } = through(name, text, {}, language)
  expect(written).toBe(text)
})

it('changes only the translations', () => {
  const json = '{ "home": {"title" : "Hi"}, "other": "Bye" }'
  expect(through('a.json', json, { Hi: 'Sag "Hallo"\n' }).written).toBe(
    '{ "home": {"title" : "Sag \\"Hallo\\"\\n"}, "other": "Bye" }',
  )
  const yaml =
    "en: # main\n  title: Hello # greeting\n  quoted: 'Yes'\n  text: |\n    One\n    two\n  list:\n    - >-\n      Long\n      one\n    - Short\n  last: Off\n"
  // "no" and "Aus: jetzt" get quotes, since plain they would be read as a boolean and as a
  // mapping. In single quotes the apostrophe is doubled. "Short" has no word here, goes in as an
  // empty translation and stays as it was.
  expect(
    through('a.yaml', yaml, {
      Hello: 'no',
      Yes: "Ja, geht's",
      'One\ntwo\n': 'Eins\nzwei\n',
      'Long one': 'Ein langer',
      Off: 'Aus: jetzt',
    }).written,
  ).toBe(
    `de: # main\n  title: "no" # greeting\n  quoted: 'Ja, geht''s'\n  text: |\n    Eins\n    zwei\n  list:\n    - >-\n      Ein langer\n    - Short\n  last: "Aus: jetzt"\n`,
  )
  // Line breaks around the source come back when the translation lacks them: "Hallo" is written
  // with one before it and two after.
  expect(through('a.json', '{"a": "\\nHi\\n\\n"}', { '\nHi\n\n': 'Hallo' }).written).toBe(
    '{"a": "\\nHallo\\n\\n"}',
  )
  expect(through('a.txt', '  One\n\n\tTwo  \n', { Two: 'Zwei' }).written).toBe(
    '  One\n\n\tZwei  \n',
  )
})

it('leaves alone what a file says of its texts, and renames its language only', () => {
  const arb = '{"@@locale": "en", "open": "Open", "@open": {"description": "The state of a door"}}'
  const { file, written } = through('a.arb', arb, { Open: 'Offen' })
  expect(file).toMatchObject({
    source_language: 'en',
    segments: [{ source_text: 'Open', context_after: 'The state of a door', tags: ['open'] }],
  })
  expect(written).toBe(arb.replace('"en"', '"de"').replace('"Open"', '"Offen"'))
  // A single top key is renamed if it is a language, as "en" is. "ui" in the next line is none and
  // stays.
  expect(through('a.json', '{"en": {"a": "One"}}', {}).written).toBe('{"de": {"a": "One"}}')
  expect(through('a.json', '{"ui": {"a": "One"}}', {}).written).toBe('{"ui": {"a": "One"}}')
  const yaml = 'ui:\n  long: |\n    One\n    two\n  last: Open\n'
  // The translation lacks the last line break of the block. It has to be added, or `last` would
  // end up in the same line as "zwei".
  expect(through('a.yml', yaml, { 'One\ntwo\n': 'Eins\nzwei' }).written).toBe(
    yaml.replace('One', 'Eins').replace('two', 'zwei'),
  )
  // With this unit the file has four, but `translate="no"` keeps it out of the segments, so three
  // remain.
  const fixed = '<trans-unit translate="no"><source>Orvane</source></trans-unit>'
  expect(through('a.xlf', xliff.replace(' </body>', `${fixed}</body>`), {}).texts).toHaveLength(3)
  // The note and the fuzzy flag belong to the entry that is gone. They must not pass to "New",
  // which comes next.
  const gone = '#. Old\n#, fuzzy\n#~ msgid "Old"\n#~ msgstr "Alt"\n\nmsgid "New"\nmsgstr "Neu"\n'
  expect(through('a.po', gone, {}).file.segments).toMatchObject([{ context_after: undefined }])
  expect(through('a.po', gone, {}).file.segments[0]?.isDraft).toBeUndefined()
})

it('translates catalogues with contexts, plurals and flags', () => {
  const { texts, file } = through('a.po', po, {})
  expect(texts).toEqual(['Open', '%d file\n', 'Two lines\n'])
  expect(file.segments[0]).toMatchObject({
    tags: ['A command'],
    context_before: 'menu',
    target_text: 'Öffnen',
  })
  // The form for one file is another, no longer a proposal, and ends its line as its source does.
  expect(through('a.po', po, { '%d file\n': 'Eine Datei' }).written).toBe(
    po.replace('"%d Datei\\n"', '"Eine Datei\\n"').replace('#, fuzzy, c-format', '#, c-format'),
  )
  // Into another language nothing German may remain: texts without a French word become empty, in
  // both plural forms too, and the header gets the French plural rule with the language.
  const french = through('a.po', po, { Open: 'Ouvrir' }, 'fr').written
  expect(french).toContain('"Language: fr\\n"\n"Plural-Forms: nplurals=2; plural=(n > 1);\\n"')
  expect(french).toContain('msgid "Open"\nmsgstr "Ouvrir"')
  expect(french).toContain('msgstr[0] ""\nmsgstr[1] ""')
  expect(french).not.toContain('Zwei')
})

it('keeps the markup of XLIFF, and takes none from a translation', () => {
  const { texts, file } = through('a.xlf', xliff, {})
  // Inline elements are numbered as they open, so `g` is 1 and `x` is 2. The "<1>" of the last
  // text comes from "&lt;1>" and stands for no element.
  expect(texts).toEqual(['Press <1>here</1> & wait<2/>', 'Open', 'Is <1> less?'])
  expect(file).toMatchObject({ source_language: 'en', target_language: 'de' })
  const { written } = through(
    'a.xlf',
    xliff,
    {
      [texts[0]!]: '<2/><1>Là</1> <b onclick="x">& <9/>',
      Open: 'Ouvrir</1>',
      'Is <1> less?': '<1> ?',
    },
    'fr',
  )
  // Tags 1 and 2 are known from the source and become its elements again, in the translation's
  // order. "<9/>" and the `b` tag are unknown there, so they are escaped as text.
  expect(written).toContain(
    '<target state="final"><x id="2"/><g id="1">Là</g> &lt;b onclick=&quot;x&quot;&gt;&amp; &lt;9/&gt;</target>',
  )
  expect(written).toContain('<target>Ouvrir&lt;/1&gt;</target>')
  // A missing target goes behind its source and takes over the line break and indent that stand
  // before that source.
  expect(written).toContain('<source>Is &lt;1> less?</source>\n    <target>&lt;1&gt; ?</target>')
  expect(written).toContain('target-language="fr"')
})

it('finds the texts of a table, or takes the columns that people choose', () => {
  const csv = 'id,source,target\n7,Total,\n8,-Cancel,x\n'
  // "=1+1" gets an apostrophe in front, so that a spreadsheet shows it and doesn't calculate.
  // "-Ab, brechen" gets none, its source beginning with "-" too, but needs quotes for its comma.
  expect(through('a.csv', csv, { Total: '=1+1', '-Cancel': '-Ab, brechen' }).written).toBe(
    `id,source,target\n7,Total,'=1+1\n8,-Cancel,"-Ab, brechen"\n`,
  )
  expect(through('a.csv', 'text\nHello\n', { Hello: 'Hallo' }).written).toBe(
    'text,de\nHello,Hallo\n',
  )
  // A column that is called after its language isn't called so any more.
  const named = 'key,English,German\n1,Open,Offen\n'
  expect(through('a.csv', named, { Open: 'Ouvert' }, 'fr').written).toBe(
    'key,English,French\n1,Open,Ouvert\n',
  )
  // With the first column chosen as source the ids become the texts, and the heading is still left
  // out.
  expect(through('a.csv', csv, {}, 'de', { columns: { source: 0, target: 1 } }).texts).toEqual([
    '7',
    '8',
  ])
})

it('has a column for each language of a table', () => {
  const csv = 'id,en,de,fr\n7,Open,Offen,Ouvert\n8,Save,,\n'
  const bytes = bytesOf(csv)
  const file = parseSource('a.csv', bytes)
  expect(file.languages).toEqual(['de', 'fr'])
  // Two texts in three languages give six units, text by text. Those of "Save" have no
  // translation, as its cells are empty, and Italian has no column at all.
  expect(unitsOf(file, ['de', 'fr', 'it'], 'de')).toMatchObject([
    { only: 'de', target: 'Offen' },
    { only: 'fr', target: 'Ouvert' },
    { only: 'it' },
    { only: 'de', source: 'Save' },
    { only: 'fr' },
    { only: 'it' },
  ])
  const into = (language: string, ...texts: string[]) =>
    textOf(
      writeTranslated(
        'a.csv',
        bytes,
        new Map(texts.map((text, i) => [String(i + 1), { text }])),
        language,
      ),
    )
  expect(into('fr', 'Ouvert', 'Enregistrer')).toBe(
    'id,en,de,fr\n7,Open,Offen,Ouvert\n8,Save,,Enregistrer\n',
  )
  // A language without a column gets a new one at the end, with its code in the heading.
  expect(into('it', 'Apri', 'Salva')).toBe(
    'id,en,de,fr,it\n7,Open,Offen,Ouvert,Apri\n8,Save,,,Salva\n',
  )
})

it('writes the forms that a language has for other numbers', () => {
  const into = (name: string, text: string) => {
    const units = unitsOf(parseSource(name, bytesOf(text)), ['pl'], undefined)
    // Each unit is translated by the last part of its own key, "a_few" by "few", so the result
    // shows which form landed where.
    const translations = units.map(({ number, form, tags }): [string, Translation] => [
      segmentKey(number, form),
      { text: tags![0]!.split(/[._]/).at(-1)! },
    ])
    return textOf(writeTranslated(name, bytesOf(text), new Map(translations), 'pl'))
  }
  // "a_other" is segment 2 and carries the forms. Polish adds two units to it, keyed "2.1" and
  // "2.2", and their keys "a_few" and "a_many" are new lines before "a_other".
  expect(into('a.json', '{"a_one": "1 file",\n "a_other": "{{count}} files"}')).toBe(
    '{"a_one": "one",\n "a_few": "few",\n "a_many": "many",\n "a_other": "other"}',
  )
  expect(into('a.yml', 'en:\n  a:\n    one: 1 file # one\n    other: Some files')).toBe(
    'pl:\n  a:\n    one: one # one\n    few: few\n    many: many\n    other: other',
  )
  // Keys that are only called so.
  const json = '{"one": "Number", "other": "Else", "more": "More"}'
  expect(into('a.json', json)).toBe('{"one": "one", "other": "other", "more": "more"}')
})

it('loses no text with signs that end lines elsewhere', () => {
  // JavaScript's regular expressions take U+2028 for the end of a line, in `.` and in `^` and `$`
  // with the flag `m`. In a catalogue it is a letter like others.
  const texts = ['A\u2028B', 'Next']
  const catalogue = texts.map((text) => `msgid "${text}"\nmsgstr "${text}"\n`).join('\n')
  expect(through('a.po', catalogue, {}).texts).toEqual(texts)
})

it('writes twenty thousand texts without looking through the whole file for each', {
  timeout: 20_000,
}, () => {
  const units = Array.from(
    { length: 20_000 },
    (_, i) => `<trans-unit id="${i}">\n  <source>Text ${i}</source>\n</trans-unit>`,
  )
  const file = `<xliff version="1.2"><file source-language="en" target-language="de"><body>${units.join('\n')}</body></file></xliff>`
  const translations = new Map(units.map((_, i) => [String(i + 1), { text: `Satz ${i}` }]))
  // No unit has a target, so each needs an insertion at its own place. Work that grows with the
  // file for each of them would run into the time limit.
  const written = textOf(writeTranslated('a.xlf', bytesOf(file), translations, 'de'))
  expect(written).toContain('<source>Text 19999</source>\n  <target>Satz 19999</target>')
})

it('takes letters that a text speaks of for no letters of the file', () => {
  // The bytes are UTF-8. Whoever believed the charset named in the text would read "Grüße" with
  // two wrong letters for each special one.
  const json = '{"head": "<meta charset=iso-8859-1>", "a": "Grüße"}'
  expect(through('a.json', json, {}).texts).toContain('Grüße')
})

it('says of an exchanged translation how far it is', () => {
  const unit = (state: string, target: string) =>
    `<trans-unit><source>Open</source><target state="${state}">${target}</target></trans-unit>`
  const of = (...units: string[]) =>
    `<xliff version="1.2"><file source-language="en" target-language="de"><body>${units.join('')}</body></file></xliff>`
  const bytes = bytesOf(of(unit('new', 'Open'), unit('final', 'Offen'), unit('final', 'Auf')))
  expect(parseSource('a.xlf', bytes).segments.map(({ isDraft }) => isDraft)).toEqual([
    true,
    undefined,
    undefined,
  ])
  const translations = new Map([
    ['1', { text: 'Öffnen' }],
    ['2', { text: 'Öffnen', isDraft: true }],
    ['3', { text: 'Auf' }],
  ])
  // The first was "new" and now has finished words. The second was "final", but its new words are
  // a draft, so it needs a review. The third has the same words as before and keeps its tag.
  expect(textOf(writeTranslated('a.xlf', bytes, translations, 'de'))).toBe(
    of(
      unit('translated', 'Öffnen'),
      unit('needs-review-translation', 'Öffnen'),
      unit('final', 'Auf'),
    ),
  )
})

it('reads letters of two bytes without a mark, and single ones that are said to have two', () => {
  const file =
    '<?xml version="1.0" encoding="utf-16"?>\n<xliff version="1.2"><file source-language="en" target-language="de"><body><trans-unit><source>Grüße</source></trans-unit></body></file></xliff>'
  const marked = new Uint8Array(Buffer.from(file, 'utf16le'))
  // The three are UTF-8 that claims to be UTF-16, true UTF-16 with the low byte first, and the
  // same with each pair swapped, as `i ^ 1` turns 0, 1, 2, 3 into 1, 0, 3, 2. None begins with a
  // byte order mark.
  for (const bytes of [bytesOf(file), marked, marked.map((_, i) => marked[i ^ 1]!)]) {
    expect(parseSource('a.xlf', bytes).segments).toMatchObject([{ source_text: 'Grüße' }])
    // What is written is UTF-8 whatever was read, so the declaration has to follow, or the next
    // reader would decode it wrongly.
    expect(
      textOf(writeTranslated('a.xlf', bytes, new Map([['1', { text: 'Gruß' }]]), 'de')),
    ).toContain('encoding="UTF-8"?>\n')
  }
})

it('marks the letters of a table that Excel wrote in the old ones', () => {
  const table = 'source;de\nCafé;\n'
  // `Buffer` keeps a byte order mark when it decodes, unlike `textOf`, and the mark is what this
  // test is about.
  const written = (bytes: Uint8Array) =>
    Buffer.from(
      writeTranslated('a.csv', bytes, new Map([['1', { text: 'Kaffeehäuser' }]]), 'de'),
    ).toString()
  // In Latin-1 "é" is a single byte that can't stand so in UTF-8. The result is UTF-8 and gets a
  // mark, by which Excel knows it. A table that was UTF-8 without a mark, as in the next case,
  // gets none.
  expect(written(Buffer.from(table, 'latin1'))).toBe('\uFEFFsource;de\nCafé;Kaffeehäuser\n')
  expect(written(Buffer.from(table))).toBe('source;de\nCafé;Kaffeehäuser\n')
  expect(written(Buffer.from('\uFEFFsource;de\n日本語日本語;\n', 'utf16le'))).toBe(
    '\uFEFFsource;de\n日本語日本語;Kaffeehäuser\n',
  )
})

it('ends new lines as the file does', () => {
  const yaml = 'en:\r\n  a: |\r\n    One\r\n    two\r\n  b: Last\r\n'
  // The text is looked up with plain "\n" though the file has "\r\n", and the translation's line
  // breaks are turned into those of the file.
  expect(through('a.yml', yaml, { 'One\ntwo\n': 'Eins\nzwei', Last: 'Ende' }).written).toBe(
    'de:\r\n  a: |\r\n    Eins\r\n    zwei\r\n  b: Ende\r\n',
  )
})

it('names Norwegian so that no reader takes it for "false"', () => {
  // YAML 1.1 reads a bare `no` as false, also as a key. Quotes that a key already has stay when it
  // is renamed, as the next case shows.
  expect(through('a.yml', 'en:\n  a: Open\n', { Open: 'Åpne' }, 'no').written).toBe(
    '"no":\n  a: Åpne\n',
  )
  expect(through('a.yml', '"no":\n  a: Åpne\n', { Åpne: 'Open' }, 'en').written).toBe(
    '"en":\n  a: Open\n',
  )
})

it('marks a plural that lacks a form, which programs would show as nothing', () => {
  // The second form is given as empty, so the entry stays fuzzy although words came in. Gettext's
  // compiler leaves out fuzzy entries, and programs then show the source.
  expect(through('a.po', po, { '%d file\n': 'Datei', '%d file\n+1': '' }).written).toContain(
    '#, fuzzy, c-format\nmsgid "%d file',
  )
})

it('says of a target in another language what it is in, and that it is empty', () => {
  const of = (language: string, target: string) =>
    `<xliff version="1.2"><file source-language="en" target-language="${language}"><body><trans-unit><source>Open</source>${target}</trans-unit></body></file></xliff>`
  const german = of('de', '<target xml:lang="de" state="final">Offen</target>')
  // "Offen" is no French, so the target is emptied, and a state of "final" would be untrue for it.
  // With a French word, as below, "final" may stay.
  expect(through('a.xlf', german, {}, 'fr').written).toBe(
    of('fr', '<target xml:lang="fr" state="needs-translation"></target>'),
  )
  expect(through('a.xlf', german, { Open: 'Ouvert' }, 'fr').written).toBe(
    of('fr', '<target xml:lang="fr" state="final">Ouvert</target>'),
  )
})

it('keeps no approval for words that nobody has approved', () => {
  const unit = (approved: string, target: string) =>
    `<trans-unit approved="${approved}"><source>Open</source><target>${target}</target></trans-unit>`
  const of = (...units: string[]) =>
    `<xliff version="1.2"><file source-language="en" target-language="de"><body>${units.join('')}</body></file></xliff>`
  const translations = new Map([
    ['1', { text: 'Öffnen' }],
    ['2', { text: 'Offen' }],
  ])
  const file = bytesOf(of(unit('yes', 'Auf'), unit('yes', 'Offen')))
  // The first unit gets other words than those approved and loses its "yes". The second keeps its
  // words, so nothing in it is touched.
  expect(textOf(writeTranslated('a.xlf', file, translations, 'de'))).toBe(
    of(unit('no', 'Öffnen'), unit('yes', 'Offen')),
  )
})

it('says what is wrong with a file', () => {
  expect(kindOfSource('a.docx')).toBeUndefined()
  expect(() => parseSource('a.docx', bytesOf('x'))).toThrow(/^DOCX import is coming soon/)
  expect(() => parseSource('a.json', bytesOf('{'))).toThrow('Invalid JSON file')
  expect(() => parseSource('a.xlf', bytesOf('<xliff>'))).toThrow(/^Invalid XLIFF file: /)
  // What unpacks itself a billion times is never unpacked.
  const bomb =
    '<!DOCTYPE x [<!ENTITY a "aaaa"><!ENTITY b "&a;&a;">]><xliff><source>&b;</source></xliff>'
  // Unpacked, "&b;" would be eight letters. An entity declared in the file itself counts as an
  // error instead, however small it is.
  expect(() => parseSource('a.xlf', bytesOf(bomb))).toThrow(/^Invalid XLIFF file: /)
})

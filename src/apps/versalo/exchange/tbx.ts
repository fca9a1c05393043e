/*
 * Converts between TBX glossary files and flat rows that pair one source term with one target
 * term. Reading collects the terms of each concept by language, then crosses the languages with
 * each other, so one concept can give many rows. Writing gathers rows with the same source term
 * and category back into one entry and lists each distinct term once per language. Neither way
 * keeps state between calls.
 */
import { languageCode } from '#lib/localisation/languages.ts'
import {
  elementsIn,
  escapeXml,
  isElement,
  parseXml,
  textIn,
  type XmlElement,
} from '#lib/localisation/xml.ts'

export interface GlossaryRow {
  source_language: string
  target_language: string
  source_term: string
  target_term: string
  definition?: string | null
  part_of_speech?: string | null
  category?: string | null
  is_forbidden: boolean
}

interface FoundTerm {
  text: string
  speech?: string
  isForbidden: boolean
}

/**
 * Looks at direct children alone, so a description or term nested deeper is not mistaken for one
 * of the element itself.
 */
const childrenOf = ({ children }: XmlElement, name: string) =>
  children.filter(isElement).filter((child) => child.name === name)

/**
 * The first element of the type decides: if its text is blank the result is undefined, and a later
 * one of the same type is not tried.
 */
const typed = (elements: readonly XmlElement[], type: string) =>
  textIn(elements.find((element) => element.attributes.type === type)).trim() || undefined

/**
 * Terms usually stand in groups that also carry their notes. Without such groups the bare terms of
 * the section are taken, with no part of speech and never forbidden. Blank terms are dropped
 * either way.
 */
function termsIn(section: XmlElement): FoundTerm[] {
  const groups = elementsIn(section, 'termSec', 'tig', 'ntig')
  if (groups.length === 0) {
    return childrenOf(section, 'term')
      .map((term) => ({ text: textIn(term).trim(), isForbidden: false }))
      .filter(({ text }) => text)
  }
  return groups.flatMap((group): FoundTerm[] => {
    const text = textIn(elementsIn(group, 'term')[0]).trim()
    const notes = elementsIn(group, 'termNote')
    const status = typed(notes, 'administrativeStatus')?.toLowerCase() ?? ''
    return text
      ? [
          {
            text,
            speech: typed(notes, 'partOfSpeech'),
            isForbidden: /deprecat|forbid/.test(status),
          },
        ]
      : []
  })
}

/** The terms of a file in either of its forms, a row for each direction between two languages. */
export function parseTbx(text: string): GlossaryRow[] {
  const root = parseXml(text, 'Invalid TBX file: ')
  // The definition comes from the concept itself or a description group directly in it, so one
  // that belongs to a single language section is not taken for the whole concept.
  return elementsIn(root, 'conceptEntry', 'termEntry').flatMap((concept) => {
    const own = [concept, ...childrenOf(concept, 'descripGrp')]
    const definition = typed(
      own.flatMap((element) => childrenOf(element, 'descrip')),
      'definition',
    )
    const category = typed(elementsIn(concept, 'descrip'), 'subjectField')
    const languages = new Map<string, FoundTerm[]>()
    for (const section of elementsIn(concept, 'langSec', 'langSet')) {
      const written = section.attributes['xml:lang'] ?? section.attributes.lang
      if (!written) continue
      const language = languageCode(written)
      // Two sections whose languages come to the same code add to one list instead of the later
      // replacing the earlier.
      languages.set(language, [...(languages.get(language) ?? []), ...termsIn(section)])
    }
    const all = [...languages]
    // Each term of a language meets each term of every other language. Two English, one German and
    // one French term give 10 rows: 4 between English and German, 4 between English and French, 2
    // between German and French. A concept in a single language gives none.
    return all.flatMap(([source_language, sources]) =>
      all
        .filter(([language]) => language !== source_language)
        .flatMap(([target_language, targets]) =>
          sources.flatMap((source) =>
            targets.map(
              (target): GlossaryRow => ({
                source_language,
                target_language,
                source_term: source.text,
                target_term: target.text,
                definition,
                part_of_speech: source.speech ?? target.speech,
                category,
                is_forbidden: target.isForbidden,
              }),
            ),
          ),
        ),
    )
  })
}

export function buildTbx(
  rows: readonly GlossaryRow[],
  { title }: { title: string },
  now = new Date(),
): string {
  // The JSON form keeps term and category apart whatever characters they hold. A missing, null or
  // empty category gives the same key.
  const groups = Map.groupBy(rows, (row) => JSON.stringify([row.source_term, row.category ?? '']))
  const entries = [...groups.values()].map((group, i) => {
    const languages = new Map<string, Map<string, Omit<FoundTerm, 'text'>>>()
    const add = (
      language: string,
      text: string,
      speech: string | null | undefined,
      isForbidden: boolean,
    ) => {
      const terms = languages.get(language) ?? new Map<string, Omit<FoundTerm, 'text'>>()
      languages.set(language, terms)
      // The first row to bring a term settles its part of speech and its mark; later rows with the
      // same text in that language change nothing.
      if (!terms.has(text)) terms.set(text, { speech: speech ?? undefined, isForbidden })
    }
    for (const row of group) {
      // A row's mark concerns its target, so the source term goes in unmarked.
      add(row.source_language, row.source_term, row.part_of_speech, false)
      add(row.target_language, row.target_term, row.part_of_speech, row.is_forbidden)
    }
    // Grouping makes no empty groups, so there is a first row. Its definition stands for the whole
    // entry, and differing ones in later rows are not written.
    const { definition, category } = group[0]!
    const sections = [...languages].flatMap(([language, terms]) => [
      `        <langSet xml:lang="${escapeXml(language)}">`,
      ...[...terms].flatMap(([text, { speech, isForbidden }]) => [
        '          <tig>',
        `            <term>${escapeXml(text)}</term>`,
        ...(speech
          ? [`            <termNote type="partOfSpeech">${escapeXml(speech)}</termNote>`]
          : []),
        ...(isForbidden
          ? ['            <termNote type="administrativeStatus">deprecatedTerm</termNote>']
          : []),
        '          </tig>',
      ]),
      '        </langSet>',
    ])
    return [
      `      <termEntry id="c${i + 1}">`,
      ...(definition
        ? [`        <descrip type="definition">${escapeXml(definition)}</descrip>`]
        : []),
      ...(category
        ? [`        <descrip type="subjectField">${escapeXml(category)}</descrip>`]
        : []),
      ...sections,
      '      </termEntry>',
    ].join('\n')
  })
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE martif SYSTEM "TBXcoreStructV02.dtd">',
    '<martif type="TBX" xml:lang="en">',
    '  <martifHeader>',
    '    <fileDesc>',
    `      <titleStmt><title>${escapeXml(title)}</title></titleStmt>`,
    `      <sourceDesc><p>Generated by Versalo on ${now.toISOString().slice(0, 10)}</p></sourceDesc>`,
    '    </fileDesc>',
    '  </martifHeader>',
    '  <text>',
    '    <body>',
    ...entries,
    '    </body>',
    '  </text>',
    '</martif>',
  ].join('\n')
}

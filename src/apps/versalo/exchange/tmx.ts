/*
 * Reads and writes translation memories in TMX. Reading is driven by parser events: variables
 * shared by the handlers hold the current unit, language and segment, and a unit is turned into
 * entries once its closing tag arrives. The caller feeds the returned parser in pieces and must
 * close it at the end. Writing builds the whole file as one string.
 */
import { SaxesParser } from 'saxes'
import { languageCode } from '#lib/localisation/languages.ts'
import { escapeXml } from '#lib/localisation/xml.ts'

export interface TmxEntry {
  source_language: string
  target_language: string
  source_text: string
  target_text: string
  /** As it is written in the file. */
  created_at?: string
}

/** Reads a memory bit by bit: those of other tools have hundreds of megabytes. */
export function openTmx(onEntry: (entry: TmxEntry) => void) {
  // Without namespace handling, attributes arrive as plain strings under their written names, such
  // as "xml:lang".
  const parser = new SaxesParser({ xmlns: false })
  let preferred = 'en'
  let unit:
    | { created_at?: string; source?: string; texts: Map<string, string>; count: number }
    | undefined
  let language: string | undefined
  let segment: string | undefined
  let hasSegment = false

  // Throwing here ends the parse at the first error; the exception comes out of the caller's write
  // or close.
  parser.on('error', (error) => {
    throw new Error(`Invalid TMX file: ${error.message.slice(0, 100)}`)
  })
  parser.on('opentag', ({ name, attributes }) => {
    const told = attributes as Record<string, string>
    if (name === 'header') preferred = languageCode(told.srclang ?? 'en')
    else if (name === 'tu') {
      unit = {
        created_at: told.creationdate,
        ...(told.srclang && { source: languageCode(told.srclang) }),
        texts: new Map(),
        count: 0,
      }
    } else if (name === 'tuv' && unit) {
      unit.count += 1
      const written = told['xml:lang'] ?? told.lang
      language = written && languageCode(written)
      // Only the first segment of a variant counts, so this is reset for each new variant.
      hasSegment = false
    } else if (name === 'seg' && !hasSegment) segment = ''
  })
  const add = (text: string) => {
    // One segment may arrive in several pieces, so they are joined. Text within inline elements is
    // kept too, while text outside a segment is dropped.
    if (segment !== undefined) segment += text
  }
  parser.on('text', add)
  parser.on('cdata', add)
  parser.on('closetag', ({ name }) => {
    if (name === 'seg' && segment !== undefined) {
      const text = segment.trim()
      // A variant without a language or with blank text is left out, and a later one in the same
      // language replaces the earlier.
      if (unit && language && text) unit.texts.set(language, text)
      segment = undefined
      hasSegment = true
    } else if (name === 'tu' && unit) {
      const { texts, count, created_at, source } = unit
      unit = undefined
      // The unit's own source language goes first, then the header's, then the first language
      // found. With "en" in the header, a unit in German and French alone is read as German into
      // French.
      const source_language =
        [source, preferred].find((code) => code && texts.has(code)) ?? [...texts.keys()][0]
      if (count < 2 || source_language === undefined) return
      // A unit in English, German and French with English as source gives two entries, into German
      // and into French.
      for (const [target_language, target_text] of texts) {
        if (target_language === source_language) continue
        onEntry({
          source_language,
          target_language,
          source_text: texts.get(source_language)!,
          target_text,
          ...(created_at && { created_at }),
        })
      }
    }
  })
  return parser
}

/**
 * Closing matters: it is what reports a document that ends too early.
 */
export function parseTmx(text: string): TmxEntry[] {
  const entries: TmxEntry[] = []
  openTmx((entry) => entries.push(entry))
    .write(text)
    .close()
  return entries
}

export function buildTmx(
  entries: readonly Omit<TmxEntry, 'created_at'>[],
  source = 'en',
  now = new Date(),
): string {
  // Removes dashes, colons and the fraction of a second, which leaves the compact UTC form
  // YYYYMMDDThhmmssZ.
  const stamp = now.toISOString().replace(/[-:]|\.\d+/g, '')
  const variant = (language: string, text: string) =>
    `      <tuv xml:lang="${escapeXml(languageCode(language))}">\n        <seg>${escapeXml(text)}</seg>\n      </tuv>`
  /** A unit that goes the other way than the file says so, or it would come back turned round. */
  const ownSource = ({ source_language }: Pick<TmxEntry, 'source_language'>) =>
    languageCode(source_language) === languageCode(source)
      ? ''
      : ` srclang="${escapeXml(languageCode(source_language))}"`
  const units = entries.map(
    (entry) =>
      `    <tu creationdate="${stamp}"${ownSource(entry)}>\n${variant(entry.source_language, entry.source_text)}\n${variant(entry.target_language, entry.target_text)}\n    </tu>`,
  )
  const attributes = {
    creationtool: 'Versalo',
    creationtoolversion: '1.0',
    datatype: 'plaintext',
    segtype: 'sentence',
    adminlang: 'en',
    srclang: languageCode(source),
    'o-tmf': 'Versalo',
    creationdate: stamp,
  }
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE tmx SYSTEM "tmx14.dtd">',
    '<tmx version="1.4">',
    '  <header',
    `${Object.entries(attributes)
      .map(([name, value]) => `    ${name}="${escapeXml(value)}"`)
      .join('\n')}/>`,
    '  <body>',
    ...(units.length ? [units.join('\n')] : []),
    '  </body>',
    '</tmx>',
  ].join('\n')
}

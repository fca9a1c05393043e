import { elementsIn, parseXml, textIn } from '#lib/localisation/xml.ts'
import type { Segment, SegmentStatus } from '../records/segments.ts'

export interface ReturnedUnit {
  id: string
  source: string
  target: string
  state: string
  note?: string
}

export interface ReturnedFile {
  sourceLang: string
  targetLang: string
  originalFile: string
  units: ReturnedUnit[]
}

/** What an outside translator sends back. */
export function parseXliffForReimport(text: string): ReturnedFile {
  const root = parseXml(text, 'Invalid XLIFF file: ')
  const [file] = elementsIn(root, 'file')
  if (!file) throw new Error('No <file> element found in XLIFF')
  const [xliff] = elementsIn(root, 'xliff')
  const { attributes: told } = file
  const units = elementsIn(root, 'trans-unit', 'unit').map((unit): ReturnedUnit => {
    const target = elementsIn(unit, 'target')[0]
    const segment = elementsIn(unit, 'segment')[0]
    const note = textIn(elementsIn(unit, 'note')[0])
    return {
      id: unit.attributes.id ?? '',
      source: textIn(elementsIn(unit, 'source')[0]),
      target: textIn(target),
      state: target?.attributes.state ?? segment?.attributes.state ?? 'new',
      ...(note && { note }),
    }
  })
  return {
    sourceLang: told['source-language'] ?? xliff?.attributes.srcLang ?? '',
    targetLang: told['target-language'] ?? xliff?.attributes.trgLang ?? '',
    originalFile: told.original ?? '',
    units,
  }
}

export interface ReturnedMatch {
  segmentId: string
  targetText: string
  state: string
  note?: string
}

export function matchReimportUnits(
  { units }: Pick<ReturnedFile, 'units'>,
  segments: readonly Pick<Segment, 'id' | 'source_text'>[],
): { matched: ReturnedMatch[]; unmatched: ReturnedUnit[] } {
  const ids = new Set(segments.map(({ id }) => id))
  const bySource = new Map(segments.map(({ id, source_text }) => [source_text.trim(), id]))
  const matched: ReturnedMatch[] = []
  const unmatched: ReturnedUnit[] = []
  for (const unit of units) {
    const segmentId = ids.has(unit.id) ? unit.id : bySource.get(unit.source.trim())
    if (segmentId === undefined) unmatched.push(unit)
    else {
      const { target: targetText, state, note } = unit
      matched.push({ segmentId, targetText, state, ...(note !== undefined && { note }) })
    }
  }
  return { matched, unmatched }
}

/** What a tool says of a translation, in our words. Confirming is for the people here. */
export const statusOfState = (state: string): SegmentStatus =>
  /^(final|signed-off|translated|reviewed)$/.test(state) ? 'translated' : 'draft'

import { elementsIn, isElement, parseXml, textIn, type XmlElement } from '#lib/localisation/xml.ts'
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
    const note = textIn(elementsIn(unit, 'note')[0])
    return {
      id: unit.attributes.id ?? '',
      ...(unit.name === 'unit' ? textsOfParts(unit) : textsOf(unit)),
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

type Texts = Pick<ReturnedUnit, 'source' | 'target' | 'state'>

/** Its own texts: below them stand those of other sentences that only resemble it. */
function textsOf(element: XmlElement): Texts {
  const own = (name: string) =>
    element.children.find((child): child is XmlElement => isElement(child) && child.name === name)
  const target = own('target')
  return {
    source: textIn(own('source')),
    target: textIn(target),
    state: target?.attributes.state ?? element.attributes.state ?? 'new',
  }
}

/** Other tools cut a text into sentences, with what stands between them. */
function textsOfParts(unit: XmlElement): Texts {
  const parts = elementsIn(unit, 'segment', 'ignorable').map((part) => ({
    ...textsOf(part),
    isBetween: part.name === 'ignorable',
  }))
  const sentences = parts.filter(({ isBetween }) => !isBetween)
  const isBegun = sentences.some(({ target }) => target)
  const isWhole = sentences.every(({ target }) => target)
  const states = new Set(sentences.map(({ state }) => state))
  return {
    source: parts.map(({ source }) => source).join(''),
    target: isBegun
      ? parts.map(({ source, target, isBetween }) => target || (isBetween ? source : '')).join('')
      : '',
    state: isWhole && states.size === 1 ? [...states][0]! : 'new',
  }
}

export interface ReturnedMatch {
  segmentId: string
  targetText: string
  state: string
  note?: string
}

/**
 * Which segment each unit is about: by its id, else by its words. A newer version of the file has ids of its own, and may hold
 * the same words several times: these come in their order, and the last unit belongs to the last segment.
 */
export function matchReimportUnits(
  { units }: Pick<ReturnedFile, 'units'>,
  segments: readonly Pick<Segment, 'id' | 'source_text'>[],
): { matched: ReturnedMatch[]; unmatched: ReturnedUnit[] } {
  const ids = new Set(segments.map(({ id }) => id))
  const bySource = Map.groupBy(segments, ({ source_text }) => source_text.trim())
  const segmentOf = ({ id, source }: ReturnedUnit): string | undefined => {
    if (ids.has(id)) return id
    const same = bySource.get(source.trim())
    return (same && same.length > 1 ? same.pop() : same?.[0])?.id
  }
  const matched: ReturnedMatch[] = []
  const unmatched: ReturnedUnit[] = []
  for (const unit of units.toReversed()) {
    const segmentId = segmentOf(unit)
    if (segmentId === undefined) unmatched.push(unit)
    else {
      const { target: targetText, state, note } = unit
      matched.push({ segmentId, targetText, state, ...(note !== undefined && { note }) })
    }
  }
  return { matched: matched.reverse(), unmatched: unmatched.reverse() }
}

/** Somebody read it and found it right. */
export const isChecked = (state: string): boolean => /^(final|signed-off|reviewed)$/.test(state)

/** What a tool says of a translation, in our words. Confirming is for the people here. */
export const statusOfState = (state: string): SegmentStatus =>
  isChecked(state) || state === 'translated' ? 'translated' : 'draft'

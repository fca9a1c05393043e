import { SaxesParser } from 'saxes'
import { blanksBefore, withLinesOf } from './blanks.ts'
import { languageCode } from './languages.ts'
import {
  type Edit,
  type FoundText,
  finished,
  type ParsedFile,
  segmentKey,
  withEdits,
} from './sourceFile.ts'
import { escapeXml } from './xml.ts'

/** Elements that stand for a sign of the original, whose content is code and no text. */
const codes = new Set(['ph', 'x', 'bx', 'ex', 'bpt', 'ept', 'it', 'sc', 'ec', 'cp'])

interface Part {
  /** The text with its inline elements as tags: "Press <1>here</1>". */
  text: string
  /** What stands between the element's tags. */
  from: number
  to: number
  /** An element without content has its end in its only tag. */
  isClosed: boolean
  /** Its opening tag begins here. */
  start: number
  end: number
  name: string
}

interface Unit {
  source?: Part
  target?: Part
  /** Where a missing target belongs. */
  after: number
  note?: string
  /** Names and the like, which stay as they are. */
  isFixed: boolean
  /** The tag that says how far the translation is: in the newer form that of the segment. */
  state?: { from: number; to: number }
  /** The tag that says whether somebody approved the translation. */
  approved?: { from: number; to: number }
  markup: Markup
}

/** What the tags of a text stand for, as it is written in the file. */
class Markup {
  readonly tags = new Map<number, { open: string; close?: string }>()
  private readonly numbers = new Map<string, number[]>()

  add(number: number, open: string) {
    this.tags.set(number, { open })
    this.numbers.set(open, [...(this.numbers.get(open) ?? []), number])
  }
  /** The translation's elements get the numbers that they have in the source. */
  numberOf(open: string, nth: number): number | undefined {
    return this.numbers.get(open)?.[nth]
  }
}

/** What a file says of a translation that nobody made or finished yet, and of one that is. */
const unfinished = /(\sstate\s*=\s*["'])(?:new|initial|needs-[\w-]+)(?=["'])/
const ready = /(\sstate\s*=\s*["'])(?:translated|final|signed-off|reviewed)(?=["'])/

const localName = (name: string) => name.slice(name.indexOf(':') + 1)

/** Reads all units of the file, with the places of their texts. */
function read(text: string) {
  const parser = new SaxesParser({ xmlns: false, position: true })
  const units: Unit[] = []
  const heads: { from: number; to: number; name: string; attributes: Record<string, string> }[] = []
  let unit: Unit | undefined
  /** Of a unit in the newer form, which holds several segments. */
  let note: string | undefined
  let isInNote = false
  let isFixed = false
  let part: Part | undefined
  /** Inline elements that are open in the part, and how often each was seen. */
  let inline: { number?: number; open: string; isCode: boolean; start: number }[] = []
  let seen = new Map<string, number>()
  let next = 1
  const path: string[] = []
  let problem: Error | undefined

  parser.on('error', (error) => {
    problem ??= error
  })
  const add = (words: string) => {
    if (isInNote) note = (note ?? '') + words
    if (part && !inline.some(({ isCode }) => isCode)) part.text += words
  }
  parser.on('text', add)
  parser.on('cdata', add)

  parser.on('opentag', ({ name, attributes, isSelfClosing }) => {
    const to = parser.position
    const from = text.lastIndexOf('<', to - 1)
    const local = localName(name)
    const parent = path.at(-1)
    path.push(local)
    if (part) {
      const open = text.slice(from, to)
      const nth = seen.get(open) ?? 0
      seen.set(open, nth + 1)
      const isSource = part === unit?.source
      const number = isSource ? next++ : unit?.markup.numberOf(open, nth)
      if (isSource) unit!.markup.add(number!, open)
      const isCode = codes.has(local) || isSelfClosing
      const isWithin = inline.some((each) => each.isCode)
      inline.push({ number: isWithin ? undefined : number, open, isCode, start: from })
      if (number !== undefined && !isWithin) part.text += isCode ? `<${number}/>` : `<${number}>`
      return
    }
    if (local === 'xliff' || local === 'file') {
      heads.push({ from, to, name: local, attributes: attributes as Record<string, string> })
    } else if (local === 'trans-unit' || local === 'segment') {
      if (local === 'trans-unit') {
        note = undefined
        isFixed = attributes.translate === 'no'
      }
      const state = local === 'segment' ? { from, to } : undefined
      const approved = attributes.approved === 'yes' ? { from, to } : undefined
      unit = { after: to, markup: new Markup(), isFixed, state, approved }
    } else if (local === 'unit') {
      note = undefined
      isFixed = attributes.translate === 'no'
    } else if (local === 'note') isInNote = note === undefined
    else if (unit && (parent === 'trans-unit' || parent === 'segment')) {
      if (local === 'source' || local === 'target') {
        part = { text: '', from: to, to, isClosed: isSelfClosing, start: from, end: to, name }
        inline = []
        seen = new Map()
        if (local === 'target') {
          unit.target ??= part
          unit.state ??= { from, to }
        } else {
          // A text may hold "<1>" of its own.
          const literal = text.slice(to, text.indexOf('</', to)).matchAll(/&lt;\/?(\d{1,6})/g)
          next = 1 + Math.max(0, ...[...literal].map(([, number]) => Number(number)))
          unit.source ??= part
        }
      }
    }
  })

  parser.on('closetag', ({ name, isSelfClosing }) => {
    const end = parser.position
    const start = isSelfClosing ? end : text.lastIndexOf('<', end - 1)
    const local = localName(name)
    path.pop()
    if (part && inline.length > 0) {
      const { number, isCode, start: from } = inline.pop()!
      if (number === undefined) return
      const tag = unit!.markup.tags.get(number)
      if (isCode) {
        if (tag && part === unit!.source) tag.open = text.slice(from, end)
      } else {
        part.text += `</${number}>`
        if (tag) tag.close = text.slice(start, end)
      }
      return
    }
    if (part) {
      part.to = isSelfClosing ? part.from : start
      part.end = end
      unit!.after = end
      part = undefined
    } else if (local === 'seg-source' && unit) unit.after = end
    else if (local === 'note') isInNote = false
    else if ((local === 'trans-unit' || local === 'segment') && unit) {
      units.push({ ...unit, note })
      unit = undefined
    }
  })
  parser.write(text).close()
  if (problem) throw new Error(`Invalid XLIFF file: ${problem.message.slice(0, 100)}`)
  return { units, heads }
}

/** A translation as the file has it: its tags are the source's own elements again, and everything else is text. */
function toMarkup(text: string, { tags }: Markup): string {
  const pieces = text.split(/(<\/?\d{1,6}\/?>)/)
  const kinds = pieces.map((piece) => {
    const [, close, number, alone] = /^<(\/?)(\d{1,6})(\/?)>$/.exec(piece) ?? []
    const tag = number ? tags.get(Number(number)) : undefined
    return tag && { tag, number, isClose: Boolean(close), isAlone: Boolean(alone) || !tag.close }
  })
  // Elements that aren't closed in their order would leave a file that nobody can open.
  const open: number[] = []
  const whole = new Set<number>()
  for (const [i, kind] of kinds.entries()) {
    if (!kind || kind.isAlone) continue
    if (!kind.isClose) open.push(i)
    else if (kinds[open.at(-1) ?? -1]?.number === kind.number) whole.add(i).add(open.pop()!)
  }
  return pieces
    .map((piece, i) => {
      const kind = kinds[i]
      if (!kind) return escapeXml(piece)
      if (kind.isAlone) return kind.tag.open
      return whole.has(i) ? (kind.isClose ? kind.tag.close! : kind.tag.open) : ''
    })
    .join('')
}

/** Files for exchange between translation tools, in both of their forms. Where one names no language, it is `own`. */
export function parseXliff(text: string, name: string, own?: string): ParsedFile {
  const { units, heads } = read(text)
  const root = heads.find((head) => head.name === 'xliff')
  const version = root?.attributes.version ?? '1.2'
  const isNew = version.startsWith('2')
  const told = isNew ? root : heads.find((head) => head.name === 'file')
  const [sourceName, targetName] = isNew
    ? ['srcLang', 'trgLang']
    : ['source-language', 'target-language']
  const kept = units.filter(({ source, isFixed }) => source?.text.trim() && !isFixed)
  const isUnfinished = ({ state }: Unit) =>
    state !== undefined && unfinished.test(text.slice(state.from, state.to))
  const texts = kept.map(
    (unit): FoundText => ({
      source_text: unit.source!.text,
      target_text: unit.target?.text || undefined,
      ...(unit.target?.text && isUnfinished(unit) && { isDraft: true }),
      context_after: unit.note?.trim() || undefined,
    }),
  )
  const languageOf = (attribute: string) => {
    const written = told?.attributes[attribute]
    return written ? languageCode(written) : undefined
  }
  const target_language = languageOf(targetName!) ?? own
  return {
    segments: finished(texts),
    metadata: { original_name: name, xliff_version: version, unit_count: kept.length },
    file_type: 'xliff',
    source_language: languageOf(sourceName!),
    target_language,
    write(translations, language) {
      const isOther = target_language !== languageCode(language)
      const edits = kept.flatMap((unit, i): Edit[] => {
        const { text: translated = '', isDraft } = translations.get(segmentKey(i + 1)) ?? {}
        const { source, target, state } = unit
        const isSame = translated === (texts[i]!.target_text ?? '')
        // Other tools leave out what is said to need a translation, and don't look again at what is said to be ready.
        const toState = (tag: string) => {
          if (!translated && isSame) return tag
          if (!translated) return tag.replace(ready, isNew ? '$1initial' : '$1needs-translation')
          if (!isDraft) return tag.replace(unfinished, '$1translated')
          return tag.replace(ready, isNew ? '$1initial' : '$1needs-review-translation')
        }
        const toTag = (tag: string) =>
          isOther
            ? toState(tag).replace(/(\sxml:lang\s*=\s*["'])[^"']*/, `$1${language}`)
            : toState(tag)
        const told = state && text.slice(state.from, state.to)
        const edits: Edit[] = told && toTag(told) !== told ? [{ ...state, text: toTag(told) }] : []
        if (isSame) return edits
        // What was approved were other words.
        if (unit.approved) {
          const tag = text.slice(unit.approved.from, unit.approved.to)
          edits.push({
            ...unit.approved,
            text: tag.replace(/(\sapproved\s*=\s*["'])yes/, '$1no'),
          })
        }
        const content = toMarkup(withLinesOf(source!.text, translated), unit.markup)
        const own = target?.name ?? source!.name.replace('source', 'target')
        if (target?.isClosed) {
          const tag = toTag(text.slice(target.start, target.from)).replace(/\s*\/>$/, '>')
          const whole = { from: target.start, to: target.end, text: `${tag}${content}</${own}>` }
          return isNew
            ? [...edits, whole]
            : [...edits.filter((edit) => edit.from !== target.start), whole]
        }
        if (target) return [...edits, { from: target.from, to: target.to, text: content }]
        const indent = /(?:\r?\n)?[ \t]*$/.exec(blanksBefore(text, source!.start))![0]
        const added = `${indent}<${own}>${content}</${own}>`
        return [...edits, { from: unit.after, to: unit.after, text: added }]
      })
      if (isOther) {
        const owners = heads.filter((head) => head.name === (isNew ? 'xliff' : 'file'))
        edits.push(...owners.map((head) => languageEdit(text, head, targetName!, language)))
      }
      const encoding = /^\uFEFF?<\?xml[^>]*encoding=["']([^"']+)["']/.exec(text)
      if (encoding && edits.length && !/^utf-?8$/i.test(encoding[1]!)) {
        const from = encoding[0].lastIndexOf(encoding[1]!)
        edits.push({ from, to: from + encoding[1]!.length, text: 'UTF-8' })
      }
      return withEdits(text, edits)
    },
  }
}

function languageEdit(
  text: string,
  head: { from: number; to: number },
  name: string,
  language: string,
): Edit {
  const tag = text.slice(head.from, head.to)
  const found = new RegExp(`(\\s${name}\\s*=\\s*["'])([^"']*)`).exec(tag)
  if (found) {
    const from = head.from + found.index + found[1]!.length
    return { from, to: from + found[2]!.length, text: language }
  }
  const end = head.from + /^<[^\s/>]+/.exec(tag)![0].length
  return { from: end, to: end, text: ` ${name}="${language}"` }
}

/** What Word counts for a numbered paragraph, of which its text says nothing. */
export interface Clause {
  /** Its number in its own list. */
  count: number
  /** As lists of the editor count, or else written out. */
  marks: 'numbers' | 'letters' | 'text'
  /** As Word shows it: "7.2" or "(iii)". */
  label: string
}

interface Level {
  start: number
  format: string
  /** With "%1" for the first level's number. */
  text: string
  isPlain: boolean
}
interface Numbering {
  /** The levels that it counts together with others. */
  shared: string
  levels: Map<number, Level>
  /** Where a list that begins anew does so. */
  starts: Map<number, number>
}
interface Place {
  number?: string
  level?: number
  basedOn?: string
}

const valueIn = (xml: string, name: string) =>
  new RegExp(`<w:${name}(?: [^<>]*)? w:val="([^"]*)"|<w:${name} w:val="([^"]*)"`)
    .exec(xml)
    ?.slice(1)
    .find((value) => value !== undefined)
const attribute = (xml: string, name: string) => new RegExp(`w:${name}="([^"]*)"`).exec(xml)?.[1]
/** Elements of a kind, without a search that a missing end would make long. */
const elements = (xml: string, name: string) =>
  xml
    .split(`<w:${name} `)
    .slice(1)
    .map((part) => part.split(`</w:${name}>`, 1)[0]!)

function levelsIn(xml: string): Map<number, Level> {
  const levels = elements(xml, 'lvl').map((level): [number, Level] => [
    Number(attribute(level, 'ilvl') ?? 0),
    {
      start: Number(valueIn(level, 'start') ?? 1),
      format: valueIn(level, 'numFmt') ?? 'decimal',
      text: valueIn(level, 'lvlText') ?? '',
      isPlain: /<w:isLgl(?: w:val="(?:1|true|on)")?\/>/.test(level),
    },
  ])
  return new Map(levels)
}

function numberingsIn(xml: string): Map<string, Numbering> {
  const shared = new Map(
    elements(xml, 'abstractNum').map((one) => [
      attribute(one, 'abstractNumId') ?? '',
      levelsIn(one),
    ]),
  )
  return new Map(
    elements(xml, 'num').map((one) => {
      const id = valueIn(one, 'abstractNumId') ?? ''
      const starts = elements(one, 'lvlOverride').flatMap((change): [number, number][] => {
        const start = valueIn(change, 'startOverride')
        return start ? [[Number(attribute(change, 'ilvl') ?? 0), Number(start)]] : []
      })
      const levels = new Map([...(shared.get(id) ?? []), ...levelsIn(one)])
      return [attribute(one, 'numId') ?? '', { shared: id, levels, starts: new Map(starts) }]
    }),
  )
}

/** The list that a paragraph or a style names. */
const placeIn = (xml: string): Place => {
  const [, own = ''] = xml.split('</w:numPr>', 1)[0]!.split('<w:numPr>', 2)
  const level = valueIn(own, 'ilvl')
  return {
    number: valueIn(own, 'numId'),
    ...(level && { level: Number(level) }),
    basedOn: valueIn(xml, 'basedOn'),
  }
}

function roman(count: number): string {
  const signs = 'm1000 cm900 d500 cd400 c100 xc90 l50 xl40 x10 ix9 v5 iv4 i1'.split(' ')
  let rest = count
  let text = ''
  for (const sign of signs) {
    const [letters = '', value = 1] = [/\D+/.exec(sign)?.[0], Number(/\d+/.exec(sign)?.[0])]
    for (; rest >= value; rest -= value) text += letters
  }
  return text
}

/** After "z" Word goes on with "aa", "bb". */
const letter = (count: number) =>
  String.fromCharCode(97 + ((count - 1) % 26)).repeat(Math.ceil(count / 26))

function write(count: number, format: string): string {
  // A file may begin its count anywhere, and in letters a million is as long as a book.
  if (count > 5000) return String(count)
  if (/Letter$/.test(format) && count > 0) {
    return format === 'upperLetter' ? letter(count).toUpperCase() : letter(count)
  }
  if (/Roman$/.test(format))
    return format === 'upperRoman' ? roman(count).toUpperCase() : roman(count)
  if (format === 'decimalZero') return String(count).padStart(2, '0')
  return format === 'none' ? '' : String(count)
}

const propertiesEnd = '</w:pPr>'
const begin = '\uE000'
const end = '\uE001'

/**
 * Word counts its clauses anew whenever it shows them. The reader doesn't, so each numbered paragraph is
 * given its number as a first piece of text, which `takeClause` takes off again.
 */
export function numberClauses(text: string, numberingXml = '', stylesXml = ''): string {
  const numberings = numberingsIn(numberingXml)
  if (numberings.size === 0) return text
  const styles = new Map(
    elements(stylesXml, 'style').map((one) => [attribute(one, 'styleId') ?? '', placeIn(one)]),
  )
  const placeOf = (properties: string): Place => {
    const own = placeIn(properties)
    const place: Place = { number: own.number, level: own.level }
    let style = styles.get(valueIn(properties, 'pStyle') ?? '')
    for (let depth = 0; style && depth < 10; depth++) {
      place.number ??= style.number
      place.level ??= style.level
      style = styles.get(style.basedOn ?? '')
    }
    return place
  }

  const counts = new Map<string, number[]>()
  const begun = new Set<string>()
  const found: { clause: Clause; list: string; isOutline: boolean }[] = []
  const places: number[] = []
  let close = 0
  for (const opening of text.matchAll(/<w:p(?: [^<>]*)?>\s*<w:pPr>/g)) {
    if (opening.index < close) continue
    const start = opening.index + opening[0].length
    close = text.indexOf(propertiesEnd, start)
    // Those of before a tracked change stand within the present ones.
    while (text.startsWith('</w:pPrChange>', close + propertiesEnd.length)) {
      close = text.indexOf(propertiesEnd, close + 1)
    }
    if (close < 0) break
    const properties = text.slice(start, close).split('<w:pPrChange', 1)[0]!
    const { number = '0', level = 0 } = placeOf(properties)
    const numbering = numberings.get(number)
    const own = numbering?.levels.get(level)
    if (!numbering || !own || own.format === 'bullet') continue
    const held = counts.get(numbering.shared) ?? []
    counts.set(numbering.shared, held)
    const anew = numbering.starts.get(level)
    if (anew !== undefined && !begun.has(`${number} ${level}`)) held[level] = anew - 1
    begun.add(`${number} ${level}`)
    held[level] = (held[level] ?? own.start - 1) + 1
    held.length = level + 1
    const label = own.text.replace(/%(\d)/g, (_, place) => {
      const at = Number(place) - 1
      const { start = 1, format = 'decimal' } = numbering.levels.get(at) ?? {}
      return write(held[at] ?? start, own.isPlain ? 'decimal' : format)
    })
    const isSimple = /^\(?%\d[.)]?$/.test(own.text)
    const marks =
      isSimple && own.format === 'decimal' && !own.text.startsWith('(')
        ? 'numbers'
        : isSimple && own.format === 'lowerLetter'
          ? 'letters'
          : 'text'
    const isOutline = (own.text.match(/%/g)?.length ?? 0) > 1
    found.push({ clause: { count: held[level]!, marks, label }, list: numbering.shared, isOutline })
    places.push(close + propertiesEnd.length)
  }

  // Where clauses have numbers such as "7.2", all of their levels are written out alike.
  const outlines = new Set(found.flatMap(({ list, isOutline }) => (isOutline ? [list] : [])))
  let written = ''
  let from = 0
  found.forEach(({ clause: { count, marks, label }, list }, i) => {
    const says = [count, outlines.has(list) ? 'text' : marks, label].join('|')
    written += `${text.slice(from, places[i])}<w:r><w:t>${begin}${says}${end}</w:t></w:r>`
    from = places[i]!
  })
  return written + text.slice(from)
}

interface Run {
  value?: string
  children?: Run[]
}

/** The number that a paragraph was given, and what else it holds. */
export function takeClause<Node extends Run>(children: readonly Node[]) {
  const said = children[0]?.children?.[0]?.value
  if (!said?.startsWith(begin) || !said.endsWith(end)) return { children }
  const [count, marks, ...label] = said.slice(1, -1).split('|')
  const clause = { count: Number(count), marks, label: label.join('|') } as Clause
  return { clause, children: children.slice(1) }
}

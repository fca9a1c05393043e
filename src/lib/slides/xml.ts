import { XMLParser } from 'fast-xml-parser'

/** An element of an XML file, by its name without the prefix. */
export class XmlNode {
  readonly name: string
  readonly children: readonly XmlNode[]
  readonly text: string
  readonly #attributes: Readonly<Record<string, string>>

  constructor(
    name: string,
    attributes: Readonly<Record<string, string>>,
    children: readonly XmlNode[],
    text: string,
  ) {
    this.name = name
    this.children = children
    this.text = text
    this.#attributes = attributes
  }

  attr(name: string): string | undefined {
    return this.#attributes[name]
  }
  /** An attribute as a number; nothing for what isn't one. */
  number(name: string): number | undefined {
    const value = this.#attributes[name]
    const found = value === undefined || value === '' ? Number.NaN : Number(value)
    return Number.isFinite(found) ? found : undefined
  }
  /** The first element at a path of names. */
  at(...path: readonly string[]): XmlNode | undefined {
    let found: XmlNode | undefined = this
    for (const name of path) found = found?.children.find((child) => child.name === name)
    return found
  }
  all(name: string): XmlNode[] {
    return this.children.filter((child) => child.name === name)
  }
  /** All elements of a name, however deep. */
  *deep(name: string): Generator<XmlNode> {
    for (const child of this.children) {
      if (child.name === name) yield child
      yield* child.deep(name)
    }
  }
}

type Parsed = Record<string, unknown>

const parser = new XMLParser({
  preserveOrder: true,
  ignoreAttributes: false,
  attributeNamePrefix: '',
  parseTagValue: false,
  parseAttributeValue: false,
  trimValues: false,
  // What a file defines itself can grow without end.
  processEntities: false,
})

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
const plain = (text: string) =>
  text.replace(/&(#x[\da-f]+|#\d+|\w+);/gi, (whole, name: string) => {
    if (!name.startsWith('#')) return entities[name] ?? whole
    const code = Number(name[1]?.toLowerCase() === 'x' ? `0${name.slice(1)}` : name.slice(1))
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : ''
  })
const shortName = (name: string) => name.slice(name.indexOf(':') + 1)

const toNodes = (parsed: readonly Parsed[]): XmlNode[] =>
  parsed.flatMap((entry) => {
    const name = Object.keys(entry).find((key) => key !== ':@')
    if (!name || name.startsWith('#') || name.startsWith('?')) return []
    const children = entry[name] as readonly Parsed[]
    const attributes = Object.fromEntries(
      Object.entries((entry[':@'] ?? {}) as Record<string, string>).map(([key, value]) => [
        // "r:id" and "id" are two things.
        key,
        plain(value),
      ]),
    )
    const text = children.map((child) => ('#text' in child ? String(child['#text']) : '')).join('')
    return [new XmlNode(shortName(name), attributes, toNodes(children), plain(text))]
  })

/** The outermost element of a file. */
export function readXml(bytes: Uint8Array | undefined): XmlNode | undefined {
  if (!bytes) return undefined
  return toNodes(parser.parse(new TextDecoder().decode(bytes)) as Parsed[])[0]
}

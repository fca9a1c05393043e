import { SaxesParser } from 'saxes'

/** Signs that no XML file may hold, however they are written. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must not get in
const forbidden = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g

export const escapeXml = (text: string): string =>
  text
    .toWellFormed()
    .replace(forbidden, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')

export interface XmlElement {
  name: string
  attributes: Record<string, string>
  children: (XmlElement | string)[]
}

export const isElement = (node: XmlElement | string): node is XmlElement => typeof node !== 'string'

/** The elements of a file. What it declares for itself is never put in: a few lines could become gigabytes. */
export function parseXml(text: string, problem: string): XmlElement {
  const root: XmlElement = { name: '', attributes: {}, children: [] }
  const open = [root]
  const parser = new SaxesParser({ xmlns: false })
  let failure: Error | undefined
  parser.on('error', (error) => {
    failure ??= error
  })
  parser.on('opentag', ({ name, attributes }) => {
    const element = { name, attributes: attributes as Record<string, string>, children: [] }
    open.at(-1)!.children.push(element)
    open.push(element)
  })
  parser.on('closetag', () => {
    open.pop()
  })
  const add = (words: string) => {
    open.at(-1)!.children.push(words)
  }
  parser.on('text', add)
  parser.on('cdata', add)
  parser.write(text).close()
  if (failure) throw new Error(problem + failure.message.slice(0, 100))
  return root
}

/** All elements below one that have one of these names, in the order of the file. */
export function elementsIn(element: XmlElement, ...names: string[]): XmlElement[] {
  const found: XmlElement[] = []
  const walk = ({ children }: XmlElement) => {
    for (const child of children.filter(isElement)) {
      if (names.includes(child.name)) found.push(child)
      walk(child)
    }
  }
  walk(element)
  return found
}

export const textIn = (element: XmlElement | undefined): string =>
  element?.children.map((child) => (isElement(child) ? textIn(child) : child)).join('') ?? ''

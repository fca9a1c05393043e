/*
 * Replaces a text wherever an element holds it, and lists an element's texts for a search. Both
 * functions take the same branches: nested children first, then the cells of a table, then the
 * single text, which sits under "code" for code elements and under "text" for others. An element
 * without a change comes back as the same object, and the handling of children relies on this.
 */
import { isObject, readList, readText } from '#lib/read.ts'
import { refitted } from './fitText.ts'
import type { SlideElement } from './slide.ts'

/**
 * The search is meant literally, so signs with a meaning in a pattern are escaped: "1.5" must not
 * find "125".
 */
const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** Every place of a text, whatever its capitals, with another one in it. */
export const replacedIn = (text: string, search: string, replacement: string): string =>
  search ? text.replace(new RegExp(escaped(search), 'giu'), () => replacement) : text

/** An element with a text replaced; the same one where it doesn't have it. */
export function withReplaced(
  element: SlideElement,
  search: string,
  replacement: string,
): SlideElement {
  const { content, type } = element
  const replaced = (text: string) => replacedIn(text, search, replacement)
  if (Array.isArray(content.children)) {
    const children = (content.children as SlideElement[]).map((child) =>
      withReplaced(child, search, replacement),
    )
    // Comparing identity is enough here, as an unchanged child is returned as it was.
    const isSame = children.every((child, i) => child === (content.children as SlideElement[])[i])
    return isSame ? element : { ...element, content: { ...content, children } }
  }
  if (type === 'table') {
    // A cell is either an object with a text or a plain value. Numbers and other values that are
    // no text pass through untouched.
    const cell = (value: unknown) =>
      isObject(value)
        ? { ...value, text: replaced(readText(value.text, '')) }
        : typeof value === 'string'
          ? replaced(value)
          : value
    const rows = readList(content.rows).map((row) => readList(row).map(cell))
    // The mapping above builds new rows even without a hit, so identity would say nothing and the
    // contents are compared.
    const isSame = JSON.stringify(rows) === JSON.stringify(content.rows)
    return isSame ? element : { ...element, content: { ...content, rows } }
  }
  const key = type === 'code' ? 'code' : 'text'
  const before = content[key]
  if (typeof before !== 'string') return element
  const after = replaced(before)
  if (after === before) return element
  // Marks around the old words would show these.
  const { html: _, ...others } = content
  // The new text may need another size. Where refitted gives nothing, style and fullSize stay as
  // they are.
  const fit = refitted(element, after)
  return {
    ...element,
    content: { ...others, [key]: after, ...(fit && { fullSize: fit.fullSize }) },
    ...(fit && { style: { ...element.style, fontSize: fit.fontSize } }),
  }
}

/** The texts of an element, for whoever looks for one. */
export function textsOf({ content, type }: SlideElement): string[] {
  if (Array.isArray(content.children)) return (content.children as SlideElement[]).flatMap(textsOf)
  if (type === 'table') {
    // Numbers in cells are listed as text, and empty cells as an empty text.
    return readList(content.rows)
      .flatMap(readList)
      .map((cell) => String(isObject(cell) ? (cell.text ?? '') : (cell ?? '')))
  }
  return [readText(content[type === 'code' ? 'code' : 'text'], '')]
}

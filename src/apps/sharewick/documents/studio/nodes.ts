import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { variableType } from '#lib/templates/variable.ts'
import { variables } from '#lib/templates/variables.ts'

export const documentOf = (...content: RichNode[]): RichDocument => ({ type: 'doc', content })

const text = (words: string): RichNode => ({ type: 'text', text: words })

export const bold = (words: string): RichNode => ({ ...text(words), marks: [{ type: 'bold' }] })

export const variable = (key: string, label: string, format: string | null = null): RichNode => ({
  type: variableType,
  attrs: { key, label, format },
})

/** How a field is written where it stands in a text, unless the text says otherwise. */
export const formatOf = (key: string): string | null =>
  ({ currency: 'currency', percent: 'percent', date: 'date:long', number: 'number' })[
    variables[key]?.variable_type as string
  ] ?? null

/**
 * The inline content of a text as agreements are written: `**bold**`, and `{company_name}` for a
 * field, or `{counterparty_name|Holder Name}` where the agreement has a name of its own for it.
 */
export const words = (source: string): RichNode[] =>
  source
    .split(/(\*\*.+?\*\*|\{\w+(?:\|[^}]+)?\})/)
    .filter(Boolean)
    .flatMap((part): RichNode[] => {
      if (part.startsWith('**')) return [bold(part.slice(2, -2))]
      const [, key, label] = /^\{(\w+)(?:\|(.+))?\}$/.exec(part) ?? []
      return [
        key ? variable(key, label ?? variables[key]?.label ?? key, formatOf(key)) : text(part),
      ]
    })

export const heading = (level: 1 | 2 | 3, ...parts: (string | RichNode)[]): RichNode => ({
  type: 'heading',
  attrs: { level },
  content: inline(parts),
})

export const paragraph = (...parts: (string | RichNode)[]): RichNode => ({
  type: 'paragraph',
  content: inline(parts),
})

const inline = (parts: (string | RichNode)[]) =>
  parts.flatMap((part) => (typeof part === 'string' ? words(part) : [part]))

export const sectionHeading = (number: number, title: string): RichNode =>
  heading(2, `${number}. ${title}`)

/** "5.1 The Company shall …" */
export const clause = (section: number, position: number, source: string): RichNode =>
  paragraph(bold(`${section}.${position} `), source)

/** "(a) the first of several points" */
export const letteredItem = (index: number, source: string): RichNode =>
  paragraph(bold(`(${String.fromCharCode(97 + index)}) `), source)

/** "Bank name: …" */
export const labelledLine = (label: string, source: string): RichNode =>
  paragraph(bold(`${label}: `), source)

import { emptyDocument, type RichDocument, type RichNode, textAttribute } from './document.ts'

/** What stands for the names in a document's text. */
export type Variables = Record<string, unknown>

/** How a part that depends on a variable asks for it, in the order of the menu. */
export const conditionOperators = [
  { value: 'equals', label: 'equals' },
  { value: 'not_equals', label: 'does not equal' },
  { value: 'contains', label: 'contains' },
  { value: 'not_empty', label: 'is not empty' },
  { value: 'empty', label: 'is empty' },
] as const

export type ConditionOperator = (typeof conditionOperators)[number]['value']

/** Of a `conditional` node: when what it holds is part of the text. */
export interface Condition {
  variable: string
  operator: ConditionOperator
  value: string
}

function textOf(variables: Variables, name: string): string {
  const value = Object.hasOwn(variables, name) ? variables[name] : undefined
  return ['string', 'number', 'boolean'].includes(typeof value) ? String(value).trim() : ''
}

/** These stand for something without holding anything; around others, what they held is all they are. */
const staysEmpty = new Set(['doc', 'tableCell', 'tableHeader', 'toggleSummary', 'toggleContent'])

/** Compares as people read: without regard to letter case and to blanks at the ends. */
export function holds({ variable, operator, value }: Condition, variables: Variables): boolean {
  const held = textOf(variables, variable).toLowerCase()
  const asked = value.trim().toLowerCase()
  switch (operator) {
    case 'equals':
      return held === asked
    case 'not_equals':
      return held !== asked
    case 'contains':
      return held.includes(asked)
    case 'not_empty':
      return held !== ''
    case 'empty':
      return held === ''
  }
}

export function conditionOf(node: RichNode): Condition {
  const operator = conditionOperators.find(({ value }) => value === node.attrs?.operator)
  return {
    variable: textAttribute(node, 'variable') ?? '',
    operator: operator?.value ?? 'not_empty',
    value: textAttribute(node, 'value') ?? '',
  }
}

/**
 * The text as its readers get it: values in place of variables, and of the conditional parts those that
 * hold. The preview, every file and the agreement are made from this. A variable without a value stays
 * as "{{name}}", so that nobody sends a sentence with a hole in it unnoticed.
 */
export function fillIn(document: RichDocument, variables: Variables): RichDocument {
  const fill = (node: RichNode): RichNode[] => {
    if (node.type === 'variable') {
      const name = textAttribute(node, 'variableName') ?? ''
      const text = textOf(variables, name) || `{{${name}}}`
      return [{ type: 'text', text, ...(node.marks && { marks: node.marks }) }]
    }
    const content = node.content?.flatMap(fill)
    if (node.type === 'conditional') {
      return holds(conditionOf(node), variables) ? (content ?? []) : []
    }
    if (!content || content.length > 0 || node.content?.length === 0) {
      return [content ? { ...node, content } : node]
    }
    return staysEmpty.has(node.type) ? [{ ...node, content: [{ type: 'paragraph' }] }] : []
  }
  return fill(document)[0] ?? emptyDocument
}

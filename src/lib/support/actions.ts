import { isObject, readList, readText } from '#lib/read.ts'
import { parsed } from './ticketList.ts'

/** What macros and rules do to a ticket, one after the other. The database carries them out. */
export interface HelpdeskAction {
  type: string
  value: string | string[]
}

export const actionTypes = {
  reply: 'Reply',
  note: 'Write a note',
  status: 'Set status',
  priority: 'Set priority',
  assign: 'Assign agent',
  add_tags: 'Add tags',
  remove_tags: 'Remove tags',
} as const

export const readActions = (stored: unknown): HelpdeskAction[] =>
  readList(parsed(stored))
    .filter(isObject)
    .map(({ type, value }) => ({
      type: readText(type, ''),
      value: Array.isArray(value) ? value.map(String) : readText(value, ''),
    }))

/** The texts among actions: what goes out in the name of whoever has them done. */
export const textsIn = (actions: readonly HelpdeskAction[]): string[] =>
  actions.flatMap(({ type, value }) =>
    (type === 'reply' || type === 'note') && typeof value === 'string' ? value : [],
  )

/** Tags as they are typed: "a, b" is two. */
export const splitTags = (text: string): string[] =>
  text
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean)

/** A ticket's tags after somebody typed others in their place, while colleagues may have changed them, too. */
export const mergeTags = (
  tags: readonly string[],
  { typed, seen }: { typed: readonly string[]; seen: readonly string[] },
): string[] => [
  ...new Set([
    ...tags.filter((tag) => typed.includes(tag) || !seen.includes(tag)),
    ...typed.filter((tag) => !seen.includes(tag)),
  ]),
]

const joined = (value: HelpdeskAction['value']) => (Array.isArray(value) ? value.join(', ') : value)

export function actionWords({ type, value }: HelpdeskAction): string {
  switch (type) {
    case 'reply':
      return 'Reply'
    case 'note':
      return 'Write a note'
    case 'status':
      return `Set status → ${value}`
    case 'priority':
      return `Set priority → ${value}`
    case 'assign':
      return 'Assign agent'
    case 'add_tags':
      return `Add tags: ${joined(value)}`
    case 'remove_tags':
      return `Remove tags: ${joined(value)}`
    default:
      return type
  }
}

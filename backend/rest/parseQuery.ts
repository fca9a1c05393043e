import { parseComparison, parseGroup, parseOrder, parseSelect, type SelectItem } from './grammar.ts'
import { emptyQuery, type Query } from './readRows.ts'
import { badRequest } from './restError.ts'

/** The most rows that one answer holds, as on a hosted project. */
export const rowLimit = 1000

const reserved = new Set(['select', 'columns', 'on_conflict'])

function wholeNumber(name: string, text: string): number {
  if (!/^\d{1,15}$/.test(text)) throw badRequest(`"failed to parse ${name} parameter (${text})"`)
  return Number(text)
}

/** Splits `order`, `posts.order` or `posts.comments.limit` into the path of embedded records and the last word. */
function target(query: Query, path: string[]): Query {
  let current = query
  for (const name of path) {
    let next = current.embedded.get(name)
    if (!next) {
      next = emptyQuery()
      current.embedded.set(name, next)
    }
    current = next
  }
  return current
}

/** Reads what an address asks for. Names that `isArgument` claims belong to a function call. */
export function parseQuery(
  search: URLSearchParams,
  range: string | null,
  isArgument: (name: string) => boolean = () => false,
): { select: SelectItem[]; query: Query } {
  const query = emptyQuery()
  const select = parseSelect(search.get('select') || '*')

  for (const [name, value] of search) {
    if (reserved.has(name) || isArgument(name)) continue
    const [, prefix = '', last = ''] = /^((?:[^."]+\.)*)(?:([^.]+))$/.exec(name) ?? [
      undefined,
      '',
      name,
    ]
    const path = prefix ? prefix.slice(0, -1).split('.') : []
    const negated = path.at(-1) === 'not'
    const at = () => target(query, negated ? path.slice(0, -1) : path)
    if (last === 'order') at().order = parseOrder(value)
    else if (last === 'limit') at().limit = wholeNumber('limit', value)
    else if (last === 'offset') at().offset = wholeNumber('offset', value)
    else if (last === 'and' || last === 'or') at().conditions.push(parseGroup(last, negated, value))
    else at().conditions.push(parseComparison(last, value))
  }

  const [, first, final] = /^(\d+)-(\d*)$/.exec(range ?? '') ?? []
  if (first !== undefined && !search.has('limit') && !search.has('offset')) {
    query.offset = Number(first)
    if (final) query.limit = Math.max(0, Number(final) - Number(first) + 1)
  }
  return { select, query }
}

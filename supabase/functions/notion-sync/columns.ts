import { createHash } from 'node:crypto'
import { tidy } from '#lib/number.ts'
import { isObject, type JsonObject, readList, readObject, readText } from '#lib/read.ts'

/** An id that is always the same for the same thing in Notion, so that nothing is brought in twice. */
export function idOf(...names: readonly string[]): string {
  const hash = createHash('sha1').update(names.join('\n')).digest()
  hash[6] = (hash[6]! & 0x0f) | 0x50
  hash[8] = (hash[8]! & 0x3f) | 0x80
  const hex = hash.toString('hex')
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    hex.slice(12, 16),
    hex.slice(16, 20),
    hex.slice(20, 32),
  ].join('-')
}

interface Kind {
  type: string
  options?: (column: JsonObject, optionId: (id: string) => string) => JsonObject
  /** A cell as it is stored here; nothing for an empty one. */
  read: (
    value: unknown,
    column: JsonObject,
    optionId: (id: string) => string,
    page: JsonObject,
  ) => unknown
}

const words = (value: unknown) =>
  readList(value)
    .map((part) => readText(readObject(part).plain_text, ''))
    .join('')
const name = (value: unknown) => readText(readObject(value).name, '')
const names = (value: unknown) => readList(value).map(name).filter(Boolean).join(', ')
const moment = (value: unknown) => {
  const text = readText(value, '')
  // A day stands for itself; a time is the same moment everywhere.
  return text.includes('T') ? new Date(text).toISOString() : text
}

const choices =
  (kind: string): NonNullable<Kind['options']> =>
  (column, optionId) => ({
    options: readList(readObject(column[kind]).options)
      .filter(isObject)
      .map(({ id, name, color }) => ({
        id: optionId(readText(id, '')),
        name: readText(name, ''),
        color: color === 'default' ? 'gray' : readText(color, 'gray'),
      })),
  })
const chosen: Kind['read'] = (value, _, optionId) =>
  isObject(value) ? optionId(readText(value.id, '')) : null

const formats: Record<string, string> = { percent: 'percent', dollar: 'currency' }
const formatOf = (column: JsonObject) => readText(readObject(column.number).format, 'number')

/** Whatever a formula gives there is a text here, since its kind is only known row by row. */
function resultText(value: unknown): string {
  const result = readObject(value)
  const answer = result[readText(result.type, '')]
  if (isObject(answer)) return moment(answer.start)
  return Array.isArray(answer) || answer === null || answer === undefined ? '' : String(answer)
}

const text = (read: (value: unknown) => string): Kind => ({ type: 'text', read })
const time: Kind = { type: 'date', options: () => ({ includeTime: true }), read: moment }

const kinds: Record<string, Kind> = {
  title: { type: 'title', read: words },
  rich_text: text(words),
  number: {
    type: 'number',
    options: (column) => ({ format: formats[formatOf(column)] ?? 'number' }),
    // There 0.5 is shown as 50%, and here 50 is.
    read: (value, column) =>
      typeof value === 'number' && formatOf(column) === 'percent' ? tidy(value * 100) : value,
  },
  select: { type: 'select', options: choices('select'), read: chosen },
  status: { type: 'select', options: choices('status'), read: chosen },
  multi_select: {
    type: 'multiselect',
    options: choices('multi_select'),
    read: (value, _, optionId) =>
      readList(value).map((option) => optionId(readText(readObject(option).id, ''))),
  },
  date: { type: 'date', read: (value) => moment(readObject(value).start) },
  checkbox: { type: 'checkbox', read: (value) => value === true },
  url: { type: 'url', read: (value) => value },
  email: { type: 'email', read: (value) => value },
  phone_number: { type: 'phone', read: (value) => value },
  files: {
    type: 'attachment',
    // The address of a file that Notion keeps ends after an hour, so it is found on its page there.
    read: (value, _, __, page) =>
      readList(value).map((file) => {
        const { external } = readObject(file)
        return {
          name: name(file),
          url: readText(external ? readObject(external).url : page.url, ''),
        }
      }),
  },
  people: text(names),
  created_by: text(name),
  last_edited_by: text(name),
  created_time: time,
  last_edited_time: time,
  formula: text(resultText),
  unique_id: text((value) => {
    const { prefix, number } = readObject(value)
    return [prefix, number].filter((part) => part !== null && part !== undefined).join('-')
  }),
}

export interface Column {
  id: string
  name: string
  type: string
  options: JsonObject
  /** This column's cell in a page of Notion. */
  read: (page: JsonObject) => unknown
}

/**
 * The columns that a table takes over. Links to other tables of Notion, and what is worked out from them,
 * are left out: the rows that they name aren't here.
 */
export function columnsOf(
  databaseId: string,
  titleId: string,
  columns: readonly JsonObject[],
): Column[] {
  return columns.flatMap((column) => {
    const type = readText(column.type, '')
    const kind = Object.hasOwn(kinds, type) ? kinds[type]! : undefined
    if (!kind) return []
    const key = readText(column.id, '')
    const optionId = (option: string) => idOf(databaseId, key, option)
    return {
      id: type === 'title' ? titleId : idOf(databaseId, key),
      name: readText(column.name, ''),
      type: kind.type,
      options: kind.options?.(column, optionId) ?? {},
      read(page: JsonObject) {
        const cells = Object.values(readObject(page.properties)).filter(isObject)
        const cell = cells.find(({ id }) => id === key)
        const value = kind.read(cell?.[type], column, optionId, page)
        return value === '' || value === undefined ? null : value
      },
    }
  })
}

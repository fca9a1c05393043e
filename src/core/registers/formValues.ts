import { localToday } from '#lib/day.ts'
import type { Entry, FormValues, Register, RegisterField, Stamp } from './register.ts'

const two = (part: number) => String(part).padStart(2, '0')

/** A stored moment as a field for day and time takes it, in the time of this device. */
export function toLocalTime(stored: string): string {
  const moment = new Date(stored)
  if (Number.isNaN(moment.getTime())) return ''
  const day = [moment.getFullYear(), two(moment.getMonth() + 1), two(moment.getDate())].join('-')
  return `${day}T${two(moment.getHours())}:${two(moment.getMinutes())}`
}

const numeric = new Set<RegisterField<unknown>['kind']>(['number', 'decimal', 'money'])

const initialOf = <Row>({ initial, kind }: RegisterField<Row>): string | boolean =>
  (typeof initial === 'function' ? initial() : initial) ?? (kind === 'flag' ? false : '')

/** By register and field, for as long as the page is open. */
const kept = new Map<string, string | boolean>()

export function keepForNext<Row extends Entry>({ id, fields }: Register<Row>, values: FormValues) {
  for (const { key, isKept } of fields) if (isKept) kept.set(`${id} ${key}`, values[key] ?? '')
}

/** What the dialog shows for an entry, or for a new one. */
export function toForm<Row extends Entry>({ id, fields }: Register<Row>, row?: Row): FormValues {
  const values = fields.map((field) => {
    const stored = row?.[field.key]
    if (!row) return [field.key, kept.get(`${id} ${field.key}`) ?? initialOf(field)]
    if (field.kind === 'flag') return [field.key, stored === true]
    if (field.kind === 'data') return [field.key, stored ? JSON.stringify(stored) : '']
    // Seconds, which the database adds, are no part of what was typed.
    if (field.kind === 'time') return [field.key, String(stored ?? '').slice(0, 5)]
    if (Array.isArray(stored)) return [field.key, stored.join(', ')]
    if (field.kind === 'wallTime') return [field.key, String(stored ?? '').slice(0, 16)]
    if (field.kind === 'moment' && stored) return [field.key, toLocalTime(String(stored))]
    return [field.key, stored === null || stored === undefined ? '' : String(stored)]
  })
  return Object.fromEntries(values)
}

/** A new entry's values after one was typed, with what follows from it. */
export function withTyped<Row extends Entry>(
  { fields }: Register<Row>,
  values: FormValues,
  key: string,
  value: string | boolean,
): FormValues {
  const following = fields.flatMap(({ key: own, follows }) => {
    const brought = follows?.key === key ? follows.as(String(value)) : undefined
    return brought === undefined ? [] : [[own, brought]]
  })
  return { ...values, [key]: value, ...Object.fromEntries(following) }
}

export const isAsked = <Row>({ form, when }: RegisterField<Row>, values: FormValues): boolean =>
  form !== false && (when?.(values) ?? true)

/** The columns as they are stored: an empty field is none, and one that is not asked for is emptied. */
export function fromForm<Row extends Entry>(
  { fields }: Register<Row>,
  values: FormValues,
): Record<string, unknown> {
  const stored = fields
    .filter((field) => field.form !== false)
    .map((field) => {
      const value = isAsked(field, values) ? (values[field.key] ?? '') : ''
      if (field.kind === 'flag') return [field.key, value === true]
      const text = String(value).trim()
      if (field.kind === 'tags') {
        const words = text.split(/[,;]/).map((word) => word.trim())
        return [field.key, [...new Set(words)].filter(Boolean)]
      }
      if (!text) return [field.key, field.blank ?? null]
      if (field.kind === 'data') return [field.key, JSON.parse(text)]
      if (numeric.has(field.kind)) return [field.key, Number(text)]
      return [field.key, field.kind === 'moment' ? new Date(text).toISOString() : text]
    })
  return Object.fromEntries(stored)
}

/** What a new entry begins with where nobody is asked, such as its status. */
export const unaskedIn = <Row extends Entry>({ fields }: Register<Row>): FormValues =>
  Object.fromEntries(
    fields
      .filter(({ form, initial }) => form === false && initial !== undefined)
      .map((field) => [field.key, initialOf(field)]),
  )

/** What is wrong with the values, by field. */
export function mistakesIn<Row extends Entry>(
  { fields }: Register<Row>,
  values: FormValues,
): Record<string, string | undefined> {
  const asked = fields.filter((field) => isAsked(field, values))
  return Object.fromEntries(
    asked.map((field) => {
      const text = String(values[field.key] ?? '').trim()
      const isMissing = field.required && field.kind !== 'flag' && !text
      return [field.key, isMissing ? 'This is needed.' : field.check?.(text, values)]
    }),
  )
}

/** The change that brings an entry to a status, with all that it stamps. */
export function statusChange<Row extends Entry>(
  { statuses }: Register<Row>,
  status: string,
  now = new Date(),
): Record<string, string | number | boolean | null> {
  if (!statuses) return {}
  const stamps = statuses.values[status]?.stamps ?? {}
  const columns = typeof stamps === 'string' ? { [stamps]: 'now' } : stamps
  const stamped = (stamp: Stamp) =>
    stamp === 'now' ? now.toISOString() : stamp === 'today' ? localToday() : stamp
  return {
    [statuses.column]: status,
    ...Object.fromEntries(
      Object.entries(columns).map(([column, stamp]) => [column, stamped(stamp as Stamp)]),
    ),
  }
}

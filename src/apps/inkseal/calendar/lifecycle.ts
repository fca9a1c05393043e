import { addDays, type Day, dayOf, daysBetween } from '#lib/day.ts'
import { clamp } from '#lib/number.ts'
import type { SigningDocument } from '../records/documents.ts'

export const EXPIRY_PRESETS = [
  { key: '30d', label: '30 Days', days: 30 },
  { key: '60d', label: '60 Days', days: 60 },
  { key: '90d', label: '90 Days', days: 90 },
  { key: '365d', label: '1 Year', days: 365 },
  { key: 'custom', label: 'Custom' },
  { key: 'never', label: 'Never Expire' },
] as const

export type ExpiryPreset = (typeof EXPIRY_PRESETS)[number]
export type LifecycleState = 'draft' | 'active' | 'expiring' | 'expired' | 'archived'

/** An agreement as the preset cards count it. */
export interface DocumentHealthRecord {
  id: string
  title: string
  state: LifecycleState
  retentionPolicy: ExpiryPreset['key']
  /** From 0 to 100: how much of the time to sign is left. */
  healthScore: number
  /** The day on which it ends. */
  expiresOn?: Day
}

const soon = 7
const closed = ['completed', 'declined', 'voided']

type Dated = Pick<SigningDocument, 'id' | 'title' | 'status' | 'created_at' | 'expires_at'>

export function toHealthRecord(document: Dated, now: Date): DocumentHealthRecord {
  const { id, title, status, created_at, expires_at } = document
  const begin = new Date(created_at)
  const end = expires_at ? new Date(expires_at) : undefined
  const length = end && daysBetween(dayOf(begin), dayOf(end))
  const preset = EXPIRY_PRESETS.find((each) => 'days' in each && each.days === length)
  const isOver = status === 'expired' || (end !== undefined && end <= now)
  const left = end ? (end.getTime() - now.getTime()) / (end.getTime() - begin.getTime()) : 1
  const isClosed = closed.includes(status)
  return {
    id,
    title,
    state:
      status === 'draft'
        ? 'draft'
        : isClosed
          ? 'archived'
          : isOver
            ? 'expired'
            : end && daysBetween(dayOf(now), dayOf(end)) <= soon
              ? 'expiring'
              : 'active',
    retentionPolicy: end ? (preset?.key ?? 'custom') : 'never',
    healthScore: isClosed ? 100 : isOver ? 0 : Math.round(clamp(left, 0, 1) * 100),
    expiresOn: end && dayOf(end),
  }
}

/** The coming four weeks, each day with the open agreements that end on it. */
export const comingDays = (records: readonly DocumentHealthRecord[], today: Day) =>
  Array.from({ length: 28 }, (_, i) => {
    const day = addDays(today, i)
    const isOpen = ({ state }: DocumentHealthRecord) => state === 'active' || state === 'expiring'
    return {
      number: Number(day.slice(-2)),
      day,
      due: records.filter((record) => record.expiresOn === day && isOpen(record)),
    }
  })

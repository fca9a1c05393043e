import { sha256 } from '../sha256.ts'
import { auditActionLabel } from './auditActions.ts'

/** An entry of the history with its hashes, each value as the text that they were made of. */
export interface AuditLogEntry {
  /** The order in which entries were written. */
  number: number
  id: string
  at: string
  document_id: string
  document_title: string
  action: string
  signer_id: string | null
  signer_name: string | null
  signer_email: string | null
  ip_address: string | null
  user_agent: string | null
  geolocation: string | null
  metadata: string
  details_hash: string
  previous_hash: string
  event_hash: string
  /** The entry itself is gone; its seal still says what happened and when. */
  is_deleted: boolean
  /** A retention rule has anonymized the agreement. */
  is_anonymized: boolean
  /** Who did it: a colleague, a signer with their address, or nobody. */
  actor: string | null
}

/** Reads one page of the history, whichever client of the database asks. */
type ReadAuditLog = (after: number) => Promise<AuditLogEntry[]>

export async function readWholeLog(
  read: ReadAuditLog,
  onProgress?: (count: number) => void,
): Promise<AuditLogEntry[]> {
  const entries: AuditLogEntry[] = []
  for (;;) {
    const page = await read(entries.at(-1)?.number ?? 0)
    entries.push(...page)
    onProgress?.(entries.length)
    if (page.length < 1000) return entries
  }
}

/** "removed": a retention rule took the personal details away; what happened and when still holds. */
export type EntryState = 'intact' | 'removed' | 'changed' | 'deleted'

/** How anyone can work out the hashes, for those who get an export. */
export const hashRecipe = [
  'details_hash is the SHA-256 of ip_address, user_agent, geolocation and metadata, joined by line feeds; a missing value is an empty text.',
  'event_hash is the SHA-256 of previous_hash, timestamp, document_id, signer_id, action and details_hash, joined the same way.',
  'previous_hash is the event_hash of the entry before in the same agreement, and empty for its first one.',
]

const hashOf = (...lines: (string | null)[]) =>
  sha256(new TextEncoder().encode(lines.map((line) => line ?? '').join('\n')))

/** Works out every hash anew, for entries in their order: those of a period, or whole histories. */
export async function checkEntries(
  entries: readonly AuditLogEntry[],
  { isWhole = false } = {},
): Promise<Map<string, EntryState>> {
  const last = new Map<string, string>()
  const states = new Map<string, EntryState>()
  for (const entry of entries) {
    const before = last.get(entry.document_id) ?? (isWhole ? '' : undefined)
    last.set(entry.document_id, entry.event_hash)
    const { ip_address, user_agent, geolocation, metadata } = entry
    const [details, event] = await Promise.all([
      hashOf(ip_address, user_agent, geolocation, metadata),
      hashOf(
        entry.previous_hash,
        entry.at,
        entry.document_id,
        entry.signer_id,
        entry.action,
        entry.details_hash,
      ),
    ])
    const isEmpty = !ip_address && !user_agent && !geolocation && metadata === '{}'
    const follows = before === undefined || before === entry.previous_hash
    const isSealed = event === entry.event_hash && follows
    const isStripped = entry.is_anonymized && isEmpty
    const state = () => {
      if (entry.is_deleted) return 'deleted'
      if (isSealed && details === entry.details_hash) return 'intact'
      return isSealed && isStripped ? 'removed' : 'changed'
    }
    states.set(entry.id, state())
  }
  return states
}

export const actorOf = ({ actor }: Pick<AuditLogEntry, 'actor'>): string => actor || 'System'

/** What happened, for a list that doesn't say otherwise that an entry is gone. */
export const eventOf = ({ action, is_deleted }: AuditLogEntry): string =>
  auditActionLabel(action) + (is_deleted ? ' (entry deleted)' : '')

/** "London, UK" from the JSON text that it is kept as. */
export function placeOf(geolocation: string | null): string {
  if (!geolocation) return ''
  try {
    const place: unknown = JSON.parse(geolocation)
    return typeof place === 'string' ? place : geolocation
  } catch {
    return geolocation
  }
}

interface AuditColumn {
  id: string
  label: string
  isOn: boolean
  value: (entry: AuditLogEntry) => string
}

export const auditColumns = [
  { id: 'timestamp', label: 'Timestamp', isOn: true, value: (entry) => entry.at },
  {
    id: 'action',
    label: 'Action Type',
    isOn: true,
    value: eventOf,
  },
  { id: 'document', label: 'Document Name', isOn: true, value: (entry) => entry.document_title },
  { id: 'signer', label: 'Signer Details', isOn: true, value: actorOf },
  { id: 'ip', label: 'IP Address', isOn: true, value: (entry) => entry.ip_address ?? '' },
  { id: 'geo', label: 'Geolocation', isOn: true, value: (entry) => placeOf(entry.geolocation) },
  { id: 'useragent', label: 'User Agent', isOn: false, value: (entry) => entry.user_agent ?? '' },
  { id: 'metadata', label: 'Event Metadata', isOn: false, value: (entry) => entry.metadata },
  { id: 'hash', label: 'Event Hash', isOn: true, value: (entry) => entry.event_hash },
] as const satisfies readonly AuditColumn[]

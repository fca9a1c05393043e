import { writeExactMoment } from '#core/ui/notation.ts'
import { mean } from '#lib/number.ts'
import { readBoolean, readNumber, readObject, readText } from '#lib/read.ts'
import type { SigningAuditEntry } from '../records/audit.ts'
import type { SigningDocument } from '../records/documents.ts'
import type { Signer } from '../records/signers.ts'
import { anomaliesOf } from './anomalies.ts'
import { deviceOf } from './deviceOf.ts'

export type ReplayEventType =
  | 'opened'
  | 'viewed_page'
  | 'filled_field'
  | 'signed'
  | 'declined'
  | 'delegated'
  | 'scrolled'
  | 'zoomed'
  | 'downloaded'

export interface ReplayEvent {
  id: string
  type: ReplayEventType
  participant: string
  timestamp: string
  detail: string
  page?: number
  dwellTimeMs?: number
  relativeMs: number
  device?: { type: string; browser: string; os: string }
  location?: { city: string; country: string }
  fieldName?: string
}

export interface ReplaySession {
  id: string
  documentTitle: string
  startedAt: string
  endedAt: string
  totalDurationMs: number
  participants: string[]
  pageCount: number
  events: ReplayEvent[]
}

export interface PageAttention {
  page: number
  viewCount: number
  avgViewTimeMs: number
  scrollDepth: number
}

export interface FieldInteraction {
  fieldName: string
  fieldType: string
  page: number
  avgDwellMs: number
  completionRate: number
  abandonRate: number
  errorRate: number
}

export interface SessionAnomaly {
  id: string
  type:
    | 'rapid_signing'
    | 'unusual_location'
    | 'device_change'
    | 'long_pause'
    | 'repeated_decline'
    | 'field_skip'
  severity: 'low' | 'medium' | 'high'
  description: string
  participant: string
  timestamp: string
  recommendation: string
}

export interface Replay {
  session: ReplaySession
  pages: PageAttention[]
  fields: FieldInteraction[]
  anomalies: SessionAnomaly[]
}

export const emptySession: ReplaySession = {
  id: '',
  documentTitle: '',
  startedAt: '',
  endedAt: '',
  totalDurationMs: 0,
  participants: [],
  pageCount: 0,
  events: [],
}

export interface RecordedEvent {
  id: string
  signer_id: string
  event_type: string
  metadata: unknown
  created_at: string
}

interface Recorded {
  document: Pick<SigningDocument, 'id' | 'title' | 'page_count'>
  signers: readonly Pick<Signer, 'id' | 'name'>[]
  /** What the signers' pages have told, the oldest first. */
  events: readonly RecordedEvent[]
  /** The agreement's history. */
  history: readonly SigningAuditEntry[]
}

const endings: Partial<Record<string, ReplayEventType>> = {
  viewed: 'opened',
  signed: 'signed',
  signed_in_person: 'signed',
  declined: 'declined',
  downloaded: 'downloaded',
}
const words: Partial<Record<ReplayEventType, string>> = {
  opened: 'Opened the agreement',
  signed: 'Signed the agreement',
  declined: 'Declined to sign',
  downloaded: 'Downloaded the file',
}

interface TimedEvent extends Omit<ReplayEvent, 'participant' | 'timestamp' | 'relativeMs'> {
  signer_id: string
  created_at: string
}

/** Puts together what was recorded of an agreement's signers, and nothing else. */
export function buildReplay({ document, signers, events, history }: Recorded): Replay {
  const names = new Map(signers.map(({ id, name }) => [id, name]))
  const timed: TimedEvent[] = [
    ...history.flatMap((entry): TimedEvent[] => {
      const type = endings[entry.action]
      if (!type || !entry.signer_id) return []
      const reason = readText(readObject(entry.metadata).reason, '')
      const detail = [words[type], reason].filter(Boolean).join(': ')
      const { id, signer_id, created_at, user_agent } = entry
      return [{ id, signer_id, created_at, type, detail, device: deviceOf(user_agent) }]
    }),
    ...events.flatMap((event): TimedEvent[] => {
      const { page, ms, field_label, filled, agent } = readObject(event.metadata)
      const shared = {
        id: event.id,
        signer_id: event.signer_id,
        created_at: event.created_at,
        page: readNumber(page, 1),
        dwellTimeMs: readNumber(ms, 0),
        device: deviceOf(readText(agent, '')),
      }
      if (event.event_type === 'viewed_page') {
        return [{ ...shared, type: 'viewed_page', detail: 'Looked at the page' }]
      }
      if (event.event_type !== 'left_field' || !filled) return []
      const fieldName = readText(field_label, '')
      return [{ ...shared, type: 'filled_field', fieldName, detail: `Filled in “${fieldName}”` }]
    }),
  ].sort((a, b) => Date.parse(a.created_at) - Date.parse(b.created_at))
  if (timed.length === 0) {
    return { session: emptySession, pages: [], fields: [], anomalies: [] }
  }

  const start = Date.parse(timed[0]!.created_at)
  const end = timed.reduce(
    (last, one) => Math.max(last, Date.parse(one.created_at) + (one.dwellTimeMs ?? 0)),
    start,
  )
  const nameOf = (id: string) => names.get(id) ?? 'Unknown'
  const shown = timed.map(
    ({ signer_id, created_at, ...event }): ReplayEvent => ({
      ...event,
      participant: nameOf(signer_id),
      timestamp: writeExactMoment(created_at),
      relativeMs: Date.parse(created_at) - start,
    }),
  )
  return {
    session: {
      id: document.id,
      documentTitle: document.title,
      startedAt: writeExactMoment(new Date(start)),
      endedAt: writeExactMoment(new Date(end)),
      totalDurationMs: end - start,
      participants: signers.map(({ name }) => name),
      pageCount: document.page_count ?? 0,
      events: shown,
    },
    pages: attentionOf(events, document.page_count ?? 0),
    fields: interactionsOf(events),
    anomalies: signers.flatMap(({ id, name }) =>
      anomaliesOf(
        name,
        shown.filter((event) => event.participant === nameOf(id)),
        document.page_count ?? 0,
      ),
    ),
  }
}

function attentionOf(events: readonly RecordedEvent[], pageCount: number): PageAttention[] {
  const views = events
    .filter(({ event_type }) => event_type === 'viewed_page')
    .map(({ metadata }) => readObject(metadata))
  return Array.from({ length: pageCount }, (_, i) => {
    const own = views.filter(({ page }) => page === i + 1)
    return {
      page: i + 1,
      viewCount: own.length,
      avgViewTimeMs: mean(own.map(({ ms }) => readNumber(ms, 0))),
      scrollDepth: Math.max(0, ...own.map(({ depth }) => readNumber(depth, 0))),
    }
  })
}

function interactionsOf(events: readonly RecordedEvent[]): FieldInteraction[] {
  const visits = events
    .filter(({ event_type }) => event_type === 'left_field')
    .map(({ metadata }) => readObject(metadata))
  return [...Map.groupBy(visits, ({ field_id }) => field_id)].map(([, own]) => {
    const { field_label, field_type, page } = own[0]!
    const share = (fits: (visit: (typeof own)[number]) => boolean) =>
      Math.round((own.filter(fits).length / own.length) * 100)
    const completionRate = share(({ filled }) => readBoolean(filled, false))
    return {
      fieldName: readText(field_label, ''),
      fieldType: readText(field_type, ''),
      page: readNumber(page, 1),
      avgDwellMs: mean(own.map(({ ms }) => readNumber(ms, 0))),
      completionRate,
      abandonRate: 100 - completionRate,
      errorRate: share(({ errors }) => readNumber(errors, 0) > 0),
    }
  })
}

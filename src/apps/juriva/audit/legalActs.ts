/*
 * Turns raw history entries into the acts the audit log shows. `readAct` looks up the event's name
 * and the record's table in the small tables here, and falls back to general words where they have
 * no entry, so an unknown event still yields a readable line. `isOfKind` then decides under which
 * filters an act is found.
 */
import { changesIn, type HistoryEntry } from '#core/history/history.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { writeHistory } from './historyWords.ts'

/**
 * These names are also the filter values and the keys of `auditEntities`, so the two must change
 * together.
 */
export type AuditEntity =
  'document' | 'matter' | 'ai' | 'billing' | 'auth' | 'user' | 'compliance' | 'system'
export type AuditSeverity = 'info' | 'warning' | 'critical'

/** One line of what happened in a practice, from its history or from the samples. */
export interface LegalAct {
  id: string
  action: string
  entity: AuditEntity
  target: string
  detail?: string
  /** A person, or a part of the house such as "System". */
  user: string
  at: string
  severity: AuditSeverity
  /** A rule or the house did it, nobody by hand. */
  isAutomatic?: boolean
  /** Where the record is shown. */
  place?: string
}

/** What happened by itself is found under "system", and under what it is about. */
export const isOfKind = ({ entity, isAutomatic = false }: LegalAct, kind: string) =>
  entity === kind || (kind === 'system' && isAutomatic)

/**
 * The view for each table; the record's id is added behind it, as in `editor/42`. Acts on other
 * tables get no place and can't be opened.
 */
const places: Record<string, { entity: AuditEntity; place: string } | undefined> = {
  juriva_matters: { entity: 'matter', place: 'matter-detail' },
  juriva_documents: { entity: 'document', place: 'editor' },
  juriva_events: { entity: 'matter', place: 'calendar' },
  juriva_conflicts: { entity: 'compliance', place: 'conflicts' },
  juriva_threads: { entity: 'user', place: 'messages' },
}

/**
 * An event without an entry is written from its own name: 'reopened' isn't here and is simply
 * capitalized.
 */
const actions: Record<string, string | undefined> = {
  opened: 'New Matter Opened',
  status_changed: 'Status Changed',
  changed: 'Updated',
  assigned: 'Handed Over',
  noted: 'Note Written',
  added: 'Date Entered',
  moved: 'Date Moved',
  done: 'Finished',
  found: 'Conflict Found',
  cleared: 'Conflict Cleared',
  waived: 'Waiver Granted',
  sent_to_sign: 'Sent for Signing',
  checked: 'Compliance Checked',
  researched: 'Research Completed',
  analysed: 'AI Analysis Complete',
  reminded: 'Reminder Sent',
  written: 'Message Written',
  invoice_sent: 'Invoice Sent',
  invoice_credited: 'Invoice Credited',
  invoice_void: 'Invoice Voided',
  payment_received: 'Payment Received',
}

/**
 * These events say more about the kind than their table does, so they win over `places`. A
 * document that was 'checked' counts as compliance, yet still opens in the editor.
 */
const entities: Record<string, AuditEntity | undefined> = {
  checked: 'compliance',
  researched: 'ai',
  analysed: 'ai',
  invoice_sent: 'billing',
  invoice_credited: 'billing',
  invoice_void: 'billing',
  payment_received: 'billing',
}

/**
 * Every event not named here weighs 'info'.
 */
const severities: Record<string, AuditSeverity | undefined> = {
  found: 'critical',
  waived: 'warning',
  deleted: 'warning',
}

/**
 * An act counts as automatic only without an actor id, and then only if there is no name either or
 * the name starts with 'Rule “'. A name without an id is otherwise taken for a person's. A record
 * that is gone gets no place, so its row doesn't lead to something that no longer exists.
 */
export function readAct(entry: HistoryEntry): LegalAct {
  const { id, event, record_table, record_id, record_title, created_at, details } = entry
  const { actor_id, actor_name } = entry
  const known = places[record_table]
  // Null and undefined become a dash, but 0 and false are written out, since `??` passes over only
  // missing values.
  const say = (field: string, value: unknown) => writeHistory(field, value) ?? String(value ?? '—')
  // A change without a new value is dropped, while one to null stays and shows a dash. The field
  // 'due_in' going from null to 5 reads "Due in: — → 5". An empty field name or value is left out,
  // so it leaves no double space.
  const changes = changesIn(entry)
    .filter(({ to }) => to !== undefined)
    .map(({ field, from, to }) =>
      [field && `${capitalize(field.replaceAll('_', ' '))}:`, say(field, from), '→', say(field, to)]
        .filter(Boolean)
        .join(' '),
    )
  // A message in the details wins over the list of changes. With neither, this is an empty string
  // and `detail` is left off the act.
  const detail = readFilled(readObject(details).message) ?? changes.join(', ')
  return {
    id: String(id),
    action: actions[event] ?? capitalize(event.replaceAll('_', ' ')),
    entity: entities[event] ?? known?.entity ?? 'matter',
    target: record_title ?? 'Without a title',
    ...(detail && { detail }),
    user: actor_name ?? 'System',
    at: created_at,
    severity: severities[event] ?? 'info',
    isAutomatic: !actor_id && (!actor_name || actor_name.startsWith('Rule “')),
    ...(known && !entry.is_gone && { place: `${known.place}/${record_id}` }),
  }
}

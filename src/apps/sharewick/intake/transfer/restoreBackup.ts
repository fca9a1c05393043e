import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { isObject, type JsonObject, readList, readObject } from '#lib/read.ts'
import type { FullExport } from './fullExport.ts'

interface ForeignKey {
  field: string
  /** What happens where the backup doesn't hold the record that it names. */
  otherwise: 'null' | 'drop'
}

interface RestoreEntity {
  /** The backup's member, and the table without the app's name. */
  member: string
  foreignKeys: ForeignKey[]
  label: (row: JsonObject) => string
  /** Entries of a history stay at their time. */
  isHistory?: boolean
}

const orNull = (...fields: string[]) =>
  fields.map((field): ForeignKey => ({ field, otherwise: 'null' }))
const orDrop = (...fields: string[]) =>
  fields.map((field): ForeignKey => ({ field, otherwise: 'drop' }))

const labelled = (noun: string, field: string) => (row: JsonObject) =>
  `${noun} "${row[field] ?? row.id ?? '?'}"`

/** Earlier ones first, since later ones point to them. */
export const restoreEntities: RestoreEntity[] = [
  { member: 'share_classes', foreignKeys: [], label: labelled('Share class', 'name') },
  {
    member: 'shareholders',
    foreignKeys: orNull('share_class_id'),
    label: labelled('Shareholder', 'name'),
  },
  {
    member: 'shareholder_identities',
    foreignKeys: orDrop('shareholder_id'),
    label: labelled('Identity', 'id_number'),
  },
  {
    member: 'funding_rounds',
    foreignKeys: orNull('share_class_id', 'pool_target_share_class_id'),
    label: labelled('Round', 'name'),
  },
  {
    member: 'safes',
    foreignKeys: orNull('converted_round_id'),
    label: labelled('SAFE', 'investor_name'),
  },
  {
    member: 'option_grants',
    foreignKeys: orDrop('shareholder_id', 'share_class_id'),
    label: labelled('Grant', 'recipient_name'),
  },
  {
    member: 'warrants',
    foreignKeys: [
      ...orDrop('holder_shareholder_id', 'share_class_id'),
      ...orNull('linked_round_id', 'linked_safe_id'),
    ],
    label: labelled('Warrant', 'holder_name'),
  },
  {
    member: 'transactions',
    foreignKeys: orNull(
      'shareholder_id',
      'from_shareholder_id',
      'to_shareholder_id',
      'share_class_id',
      'round_id',
      'reversed_transaction_id',
      'instrument_id',
    ),
    label: labelled('Transaction', 'description'),
    isHistory: true,
  },
  {
    member: 'vesting_events',
    foreignKeys: orDrop('grant_id'),
    label: labelled('Vesting event', 'vest_date'),
    isHistory: true,
  },
  { member: 'board_seats', foreignKeys: [], label: labelled('Board seat', 'director_name') },
  {
    member: 'board_consents',
    foreignKeys: orNull('subject_id'),
    label: labelled('Consent', 'title'),
    isHistory: true,
  },
  {
    member: 'valuations',
    foreignKeys: [],
    label: labelled('Valuation', 'valuation_date'),
    isHistory: true,
  },
  { member: 'snapshots', foreignKeys: [], label: labelled('Snapshot', 'label'), isHistory: true },
  { member: 'scenarios', foreignKeys: [], label: labelled('Scenario', 'name') },
  { member: 'studio_templates', foreignKeys: [], label: labelled('Template', 'key') },
  { member: 'studio_drafts', foreignKeys: [], label: labelled('Draft', 'title') },
]

/** New ids by the old ones. */
type Ids = Map<string, string>

/** Leaves out what the new row gets of its own: its id, its times and who wrote it. */
export function stripRowIdentity(
  { id: _, created_at, updated_at: __, created_by: ___, performed_by: ____, ...row }: JsonObject,
  isHistory = false,
): JsonObject {
  return isHistory && created_at ? { ...row, created_at } : row
}

/** The row with a link to the new record, or nothing when it can't do without the one it names. */
export function remapForeignKey(
  row: JsonObject,
  { field, otherwise }: ForeignKey,
  ids: Ids,
): JsonObject | undefined {
  const old = row[field]
  if (!old) return row
  const found = ids.get(String(old))
  if (!found && otherwise === 'drop') return undefined
  return { ...row, [field]: found ?? null }
}

const anyId = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g

/** Notes, terms and snapshots name records too. */
function renameIds(value: unknown, ids: Ids): unknown {
  if (typeof value === 'string') return value.replace(anyId, (id) => ids.get(id) ?? id)
  if (Array.isArray(value)) return value.map((item) => renameIds(item, ids))
  if (!isObject(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, renameIds(item, ids)]))
}

export function prepareRestoreRow(
  row: JsonObject,
  { foreignKeys, isHistory }: RestoreEntity,
  companyId: string,
  ids: Ids,
): JsonObject | undefined {
  let prepared: JsonObject | undefined = {
    ...stripRowIdentity(row, isHistory),
    company_id: companyId,
  }
  for (const key of foreignKeys) prepared = prepared && remapForeignKey(prepared, key, ids)
  const id = ids.get(String(row.id))
  return prepared && { ...(renameIds(prepared, ids) as JsonObject), ...(id && { id }) }
}

export interface PreparedRestore {
  records: Record<string, JsonObject[]>
  count: number
  /** Rows that name a record which the backup doesn't hold. */
  leftOut: string[]
}

/** Everything that a restore will write, so that it can be shown before. */
export function prepareRestore(backup: FullExport, companyId: string): PreparedRestore {
  const rowsOf = (member: string) => readList(backup[member]).filter(isObject)
  const ids: Ids = new Map(
    restoreEntities.flatMap(({ member }) =>
      rowsOf(member)
        // A template is known by the id in its key, of which a company has one.
        .flatMap(({ id, key }) => [id, ...(String(key ?? '').match(anyId) ?? [])])
        .flatMap((id) => (id ? [[String(id), crypto.randomUUID()] as const] : [])),
    ),
  )
  const records: PreparedRestore['records'] = {}
  const leftOut: string[] = []
  let count = 0
  for (const entity of restoreEntities) {
    const prepared = rowsOf(entity.member).flatMap((row) => {
      const ready = prepareRestoreRow(row, entity, companyId, ids)
      if (ready) return [ready]
      ids.delete(String(row.id))
      leftOut.push(entity.label(row))
      return []
    })
    records[entity.member] = prepared
    count += prepared.length
  }
  return { records, count, leftOut }
}

/**
 * Writes a prepared backup into the open company: all of it or nothing. An empty company takes over
 * the backup's own figures and settings too; in any other they stay as they are.
 */
export const restoreBackup = (
  companyId: string,
  backup: FullExport,
  { records, count }: PreparedRestore,
  isEmpty: boolean,
) =>
  write({
    run: () =>
      callDatabase('sharewick_restore_backup', {
        p_company_id: companyId,
        p_records: records as unknown as Json,
        ...(isEmpty && {
          p_company: readObject(backup.company) as Json,
          p_settings: readObject(backup.settings) as Json,
        }),
      }),
    changes: [
      'sharewick_companies',
      'sharewick_settings',
      'sharewick_share_classes',
      'sharewick_shareholders',
      'sharewick_shareholder_identities',
      'sharewick_funding_rounds',
      'sharewick_safes',
      'sharewick_option_grants',
      'sharewick_warrants',
      'sharewick_transactions',
      'sharewick_vesting_events',
      'sharewick_board_seats',
      'sharewick_board_consents',
      'sharewick_valuations',
      'sharewick_snapshots',
      'sharewick_scenarios',
      'sharewick_studio_templates',
      'sharewick_studio_drafts',
      'sharewick_audit_log',
    ],
    success: `Restored ${writeFigure(count)} records`,
  })

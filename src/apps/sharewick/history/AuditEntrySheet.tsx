import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { formatAuditValue } from '#lib/equity/history.ts'
import { readObject } from '#lib/read.ts'
import { useNames } from '../parts/useNames.ts'
import type { EquityAuditEntry } from '../records/auditLog.ts'
import { performerOf, words } from './auditWords.ts'

/** Of a removed record everything that it held, without what only the database needs. */
const hidden = ['id', 'company_id', 'created_at', 'updated_at']

interface AuditEntrySheetProps {
  entry: EquityAuditEntry
  onClose: () => void
}

/** One change, field by field. */
export function AuditEntrySheet({ entry, onClose }: AuditEntrySheetProps) {
  const { names } = useNames()
  const before = readObject(entry.before_data)
  const after = readObject(entry.after_data)
  const fields =
    entry.changed_fields.length > 0
      ? entry.changed_fields
      : Object.keys({ ...before, ...after }).filter(
          (field) => !hidden.includes(field) && before[field] !== null,
        )
  const { absolute } = formatEventTime(entry.created_at, new Date())
  return (
    <Sheet
      open
      onOpenChange={onClose}
      title={entry.summary ?? words(entry.entity_type)}
      description={`${performerOf(entry)}, ${absolute}`}
    >
      <DialogBody className="pb-5">
        <dl className="divide-y">
          {fields.map((field) => (
            <div key={field} className="py-2.5">
              <dt className="text-muted-foreground text-xs">{words(field)}</dt>
              <dd className="break-words">
                <del className="text-muted-foreground">
                  {formatAuditValue(field, before[field], names)}
                </del>
                {entry.after_data !== null && (
                  <> → {formatAuditValue(field, after[field], names)}</>
                )}
              </dd>
            </div>
          ))}
        </dl>
        {fields.length === 0 && (
          <p className="text-muted-foreground">The record holds what was entered.</p>
        )}
      </DialogBody>
    </Sheet>
  )
}

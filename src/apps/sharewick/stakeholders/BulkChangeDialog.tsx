import { ArrowRight, Equal } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type BulkChangeRequest,
  previewBulkChange,
  reassignedHolders,
} from '#lib/equity/bulkChange.ts'
import { sum, toNumber } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import type { ShareClass } from '../records/shareClasses.ts'
import { askAboutNewShares, type Shareholder } from '../records/shareholders.ts'
import { applyBulkChange } from './bulkUpdate.ts'
import { holderTypeOptions, shareClassOptions } from './holderOptions.ts'

export type BulkField = 'share_class_id' | 'type'

const fields: Record<BulkField, string> = { share_class_id: 'Share class', type: 'Type' }

interface BulkChangeDialogProps {
  field: BulkField
  shareholders: Shareholder[]
  shareClasses: ShareClass[]
  onClose: () => void
}

/** One new value for several holders, shown holder by holder before it is applied. */
export function BulkChangeDialog({
  field,
  shareholders,
  shareClasses,
  onClose,
}: BulkChangeDialogProps) {
  const [value, setValue] = useState<string>()
  const options = field === 'type' ? holderTypeOptions : shareClassOptions(shareClasses)
  const request: BulkChangeRequest = {
    label: `${fields[field]}: ${options.find((option) => option.value === value)?.label}`,
    patch: value === undefined ? {} : { [field]: value || null },
    shareholders,
    shareClasses,
  }
  const rows = previewBulkChange(request)
  const changed = rows.filter((row) => row.anyChanged).length
  const unchanged = rows.length - changed

  const apply = async () => {
    const moved = reassignedHolders(request).map((holder) => toNumber(holder.shares))
    const companyId = shareholders[0]?.company_id
    if (companyId && value) {
      await askAboutNewShares(companyId, [{ classId: value, shares: sum(moved), isMoved: true }])
    }
    await applyBulkChange(request)
  }

  return (
    <FormDialog
      title="Preview bulk changes"
      description="Review the proposed updates before applying them. Rows that already match the new value will be skipped."
      submitLabel={`Apply${value !== undefined && changed > 0 ? ` (${changed})` : ''}`}
      canSubmit={value !== undefined && changed > 0}
      className="flex flex-col items-stretch gap-3"
      onSubmit={apply}
      onClose={onClose}
    >
      <Field label={`New ${fields[field].toLowerCase()}`}>
        <Select
          options={options}
          value={value ?? null}
          placeholder="Choose"
          onValueChange={setValue}
        />
      </Field>
      {value !== undefined && (
        <>
          <p className="flex items-center gap-2 text-muted-foreground">
            <Badge>{request.label}</Badge>
            {plural(changed, 'change')}
            {unchanged > 0 && ` · ${unchanged} unchanged`}
          </p>
          <ul className="max-h-[55vh] divide-y overflow-y-auto rounded-md border">
            {rows.map(({ id, name, changes, anyChanged }) => (
              <li
                key={id}
                className={cn('px-3 py-2', !anyChanged && 'bg-muted text-muted-foreground')}
              >
                <span className="flex justify-between gap-2 font-medium">
                  {name}
                  {!anyChanged && <Badge tone="outline">No change</Badge>}
                </span>
                {changes.map((change) => (
                  <span key={change.field} className="flex items-center gap-1.5 text-xs">
                    {fields[change.field as BulkField]}:
                    <span className={cn(!change.unchanged && 'text-destructive line-through')}>
                      {change.before}
                    </span>
                    {change.unchanged ? (
                      <Equal className="size-3" />
                    ) : (
                      <ArrowRight className="size-3" />
                    )}
                    <span className={cn(!change.unchanged && 'text-success')}>{change.after}</span>
                  </span>
                ))}
              </li>
            ))}
          </ul>
        </>
      )}
    </FormDialog>
  )
}

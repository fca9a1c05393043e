import { useMemo, useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { accountTemplates, planAccountTemplate } from '#lib/ledger/accountTemplates.ts'
import { plural } from '#lib/text.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { useChartOfAccounts } from './useChartOfAccounts.ts'

const resolutions = [
  { value: 'skip' as const, label: 'Keep' },
  { value: 'replace' as const, label: 'Replace' },
]

/** Brings a starter chart into the company's accounts, and asks about those that are there already. */
export function TemplateDialog({ onClose }: { onClose: () => void }) {
  const { companyId, accounts, applyAccountTemplate } = useChartOfAccounts()
  const [templateKey, setTemplateKey] = useState('general')
  const [replaced, setReplaced] = useState<ReadonlySet<string>>(new Set())
  const plan = useMemo(() => {
    const { rows, ...rest } = planAccountTemplate(templateKey, accounts)
    const decided = rows.map((row) =>
      replaced.has(row.account.code) ? { ...row, resolution: 'replace' as const } : row,
    )
    return { ...rest, rows: decided, matched: decided.filter(({ existingId }) => existingId) }
  }, [templateKey, accounts, replaced])

  const submit = async () => {
    const { added, replaced: changed } = await applyAccountTemplate({
      companyId: companyId!,
      templateKey,
      rows: plan.rows,
    })
    financeToast.success(
      changed > 0
        ? `${plural(added, 'account')} added, ${changed} replaced`
        : `${plural(added, 'account')} added`,
    )
  }

  return (
    <FormDialog
      title="Start from a template"
      submitLabel={plan.toAdd > 0 ? `Add ${plural(plan.toAdd, 'account')}` : 'Replace accounts'}
      canSubmit={plan.toAdd > 0 || plan.rows.some(({ resolution }) => resolution === 'replace')}
      size="lg"
      onSubmit={submit}
      onClose={onClose}
      className="grid-cols-1"
    >
      <OptionCardPicker
        aria-label="Template"
        value={templateKey}
        onChange={setTemplateKey}
        options={accountTemplates.map(({ key, name, description }) => ({
          value: key,
          label: name,
          description,
        }))}
      />
      {plan.matched.length > 0 && (
        <Field
          label={`${plural(plan.matched.length, 'account')} of this template ${plan.matched.length === 1 ? 'is' : 'are'} in your chart already`}
        >
          <ul className="max-h-64 divide-y overflow-y-auto rounded-lg border">
            {plan.matched.map(({ account, existingName, resolution }) => (
              <li key={account.code} className="flex h-11 items-center gap-3 px-3">
                <span className="w-12 shrink-0 text-muted-foreground text-xs tabular-nums">
                  {account.code}
                </span>
                <span className="min-w-0 flex-1 truncate">
                  {existingName}
                  {existingName !== account.name && (
                    <span className="text-muted-foreground"> · template: {account.name}</span>
                  )}
                </span>
                <SegmentedControl
                  label={`What happens to ${existingName}`}
                  value={resolution}
                  options={resolutions}
                  onValueChange={(next) => {
                    const codes = new Set(replaced)
                    if (next === 'replace') codes.add(account.code)
                    else codes.delete(account.code)
                    setReplaced(codes)
                  }}
                />
              </li>
            ))}
          </ul>
        </Field>
      )}
    </FormDialog>
  )
}

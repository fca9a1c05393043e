import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { useRules } from '#core/rules/ruleRecords.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { sequenceKinds } from '../automations/ruleKinds.ts'
import { InvestorChoice } from '../parts/InvestorChoice.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

interface EnrollDialogProps {
  investorIds: readonly string[]
  onClose: () => void
}

/** Has a sequence write to some investors, until they answer. */
export function EnrollDialog({ investorIds, onClose }: EnrollDialogProps) {
  const { workspaceId, openInvestors } = useFundraiseState()
  const { rules } = useRules(sequenceKinds, workspaceId)
  const active = rules.data?.filter(({ isActive }) => isActive) ?? []
  const [ruleId, setRuleId] = useState<string | null>(null)
  const reachable = openInvestors.filter(({ email }) => email)
  const [chosen, setChosen] = useState<readonly string[]>(() =>
    reachable.map(({ id }) => id).filter((id) => investorIds.includes(id)),
  )
  const picked = ruleId ?? active[0]?.id ?? null
  return (
    <FormDialog
      title="Add to a sequence"
      submitLabel={`Add ${counted(chosen.length, 'investor')}`}
      canSubmit={Boolean(picked) && chosen.length > 0}
      onClose={onClose}
      onSubmit={async () => {
        await write({
          run: async () => {
            const begun = await callDatabase('capitra_enroll', {
              p_rule_id: picked ?? '',
              p_investors: [...chosen],
            })
            toast.success(
              begun > 0
                ? `The sequence has begun for ${counted(begun, 'investor')}`
                : 'They are in this sequence already',
            )
          },
          changes: ['rules'],
        })
      }}
    >
      {rules.data && active.length === 0 && (
        <Notice className="col-span-2" title="No sequence is switched on">
          Make one under Outreach › Sequences, or take a ready-made one.
        </Notice>
      )}
      <Field
        label="Sequence"
        className="col-span-2"
        help="Its letters go out in your name, whoever wrote them."
      >
        <Select
          value={picked}
          onValueChange={setRuleId}
          options={active.map(({ id, name }) => ({ value: id, label: name }))}
        />
      </Field>
      <InvestorChoice investors={reachable} value={chosen} onChange={setChosen} />
    </FormDialog>
  )
}

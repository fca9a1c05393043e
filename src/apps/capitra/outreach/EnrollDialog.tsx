/*
 * Lets the user pick a sequence and some investors, then enrolls them through a database function.
 * Before anything is written, the words of all the sequence's letters are gathered, filled and
 * checked, and a problem stops the submission. The choice of investors starts from the ids handed
 * in and can be changed in the dialog.
 */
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
import { fillLetter, letterProblem } from '#lib/fundraising/letters.ts'
import type { RuleStep } from '#lib/rules/ruleSteps.ts'
import { sequenceKinds } from '../automations/ruleKinds.ts'
import { useLetterValues } from '../letters/letterValues.ts'
import { InvestorChoice } from '../parts/InvestorChoice.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

/** All that a sequence writes, whichever way it goes. */
const wordsOf = (steps: readonly RuleStep[]): string =>
  steps
    .map((step) => {
      // Both branches count, since which one an investor will take isn't known yet. The call
      // repeats itself for questions nested inside a branch.
      if (step.kind === 'ask') return wordsOf([...step.yes, ...step.no])
      return step.kind === 'act'
        ? `${step.settings.subject ?? ''}\n${step.settings.message ?? ''}`
        : ''
    })
    .join('\n')

interface EnrollDialogProps {
  investorIds: readonly string[]
  onClose: () => void
}

/** Has a sequence write to some investors, until they answer. */
export function EnrollDialog({ investorIds, onClose }: EnrollDialogProps) {
  const { workspaceId, openInvestors } = useFundraiseState()
  const { rules } = useRules(sequenceKinds, workspaceId)
  const active = rules.data?.filter(({ isActive }) => isActive) ?? []
  const values = useLetterValues()
  const [ruleId, setRuleId] = useState<string | null>(null)
  // An investor without an email address can't be written to and is neither offered nor chosen.
  const reachable = openInvestors.filter(({ email }) => email)
  // Runs once, when the dialog mounts, so later changes of investorIds don't overwrite what the
  // user chose. Of three ids where one has no email, two are chosen and the button counts 2.
  const [chosen, setChosen] = useState<readonly string[]>(() =>
    reachable.map(({ id }) => id).filter((id) => investorIds.includes(id)),
  )
  // Until the user picks one, the first active sequence stands. It is null when none is active,
  // which keeps the button disabled.
  const picked = ruleId ?? active[0]?.id ?? null
  return (
    <FormDialog
      title="Add to a sequence"
      submitLabel={`Add ${counted(chosen.length, 'investor')}`}
      canSubmit={Boolean(picked) && chosen.length > 0}
      onClose={onClose}
      onSubmit={async () => {
        const steps = active.find(({ id }) => id === picked)?.steps ?? []
        // Name and link get fixed words, because they differ by letter and must not count as gaps.
        // All other values are the real ones.
        const problem = letterProblem(
          fillLetter(wordsOf(steps), { name: 'Name' }, { ...values, link: 'link' }),
        )
        if (problem) {
          // The key matches the name of the sequence field. Returning here skips the write.
          return { sequence: `${problem} What letters say of the company stands with the round.` }
        }
        await write({
          run: async () => {
            const begun = await callDatabase('capitra_enroll', {
              p_rule_id: picked ?? '',
              p_investors: [...chosen],
            })
            // The count covers those for whom it began, so it can be lower than the number chosen.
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
        name="sequence"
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

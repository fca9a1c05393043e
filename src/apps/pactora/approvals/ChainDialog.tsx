/*
 * Edits an approval chain: its name, its steps in order, and the rules that say which contracts
 * take it. The stored steps and rules pass through readSteps and readTriggers and are copied into
 * local state once, when the dialog mounts. Everything is edited there, and save writes the whole
 * chain back in one update. To show another chain, the dialog has to be mounted anew, which
 * ChainList does with a key.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { PeopleInput } from '#core/talk/PeopleInput.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { contractTypes } from '#lib/contracts/contracts.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { usePactora } from '../parts/usePactora.ts'
import { contractFigures } from '../records/figures.ts'
import {
  type ApprovalChain,
  type ApprovalChainStep,
  chains,
  readSteps,
  readTriggers,
} from './chains.ts'

const types = optionsOf(contractTypes)
/**
 * Shared by every step that is added. That works because steps are replaced and not changed in
 * place; writing into one would alter the others that still point to this object.
 */
const newStep: ApprovalChainStep = { approval_type: 'all', approver_ids: [] }

/** Who approves, in which order, and which contracts take this route. */
export function ChainDialog({ chain, onClose }: { chain: ApprovalChain; onClose: () => void }) {
  const { workspaceId } = usePactora()
  // Only labels the value field; it is undefined until the figures have loaded, and the dialog
  // works without it.
  const currency = useQuery(contractFigures(workspaceId)).data?.currency
  const [name, setName] = useState(chain.name)
  const [description, setDescription] = useState(chain.description ?? '')
  // Passed as a function, so the stored steps are read for the first render only. A chain without
  // steps starts with a blank one, since there has to be something to fill in.
  const [steps, setSteps] = useState(() => {
    const stored = readSteps(chain.steps)
    return stored.length > 0 ? stored : [newStep]
  })
  const triggers = readTriggers(chain.trigger_rules)
  const [contractTypesOf, setTypes] = useState<string[]>(triggers.contract_types)
  // The fields hold text. A minimum of 0 means no limit and shows as an empty field, while 5000
  // becomes “5000”.
  const [value, setValue] = useState(String(triggers.min_value || ''))
  const [risk, setRisk] = useState(String(triggers.min_risk_score || ''))
  // Copies the list and the one step at this place, and leaves the other steps as the same
  // objects. A change may hold just one property; the rest of the step stays.
  const changeStep = (at: number, change: Partial<ApprovalChainStep>) =>
    setSteps(steps.map((step, i) => (i === at ? { ...step, ...change } : step)))

  // Gives back an object keyed by the field's name when the input is refused, and nothing once the
  // chain is saved.
  const save = async () => {
    // Only the upper end is checked here: 100 passes, 101 is refused. Zero, negative or empty
    // input isn't refused but left out of the rules below.
    if (Number(risk) > 100) return { risk: 'A risk lies between 0 and 100.' }
    // Steps without approvers are dropped, so the later ones move up: with step 2 of three left
    // blank, step 3 is stored as the second. Rules that don't limit anything are left out
    // altogether, because spreading false adds no key. No types, a value of “5000” and an empty
    // risk give just { min_value: 5000 }.
    await chains.update({
      id: chain.id,
      name,
      description: description.trim() || null,
      steps: steps
        .filter(({ approver_ids }) => approver_ids.length > 0)
        .map((step) => ({ ...step })),
      trigger_rules: {
        ...(contractTypesOf.length > 0 && { contract_types: contractTypesOf }),
        ...(Number(value) > 0 && { min_value: Number(value) }),
        ...(Number(risk) > 0 && { min_risk_score: Number(risk) }),
      },
    })
  }

  // Places serve as keys for the steps, which works as their type and people come from state and
  // not from the inputs. The list stays between 1 and 20 steps: the last one can't be removed, and
  // adding stops at 20. A stored type other than “all” is shown as “Any one”.
  return (
    <FormDialog
      title="Approval chain"
      submitLabel="Save"
      size="lg"
      canSubmit={name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input value={name} maxLength={300} onValueChange={setName} />
      </Field>
      <Field label="Description" name="description" optional className="col-span-2">
        <Textarea
          rows={2}
          maxLength={2000}
          value={description}
          onChange={({ target }) => setDescription(target.value)}
        />
      </Field>
      <FieldGroup label="Steps, one after the other">
        <ol className="flex flex-col gap-2">
          {steps.map(({ approval_type, approver_ids }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: steps are told apart by their place.
            <li key={i} className="flex flex-col gap-2 rounded-lg border p-3">
              <div className="flex items-center gap-2">
                <span className="flex-1 font-medium">Step {i + 1}</span>
                <SegmentedControl
                  label={`Who of step ${i + 1} has to approve`}
                  value={approval_type === 'all' ? 'all' : 'any'}
                  onValueChange={(next) => changeStep(i, { approval_type: next })}
                  options={[
                    { value: 'all', label: 'All approve' },
                    { value: 'any', label: 'Any one' },
                  ]}
                />
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label={`Remove step ${i + 1}`}
                  disabled={steps.length === 1}
                  onClick={() => setSteps(steps.filter((_, at) => at !== i))}
                />
              </div>
              <PeopleInput
                aria-label={`Add an approver to step ${i + 1}`}
                value={approver_ids}
                onChange={(ids) => changeStep(i, { approver_ids: ids })}
              />
            </li>
          ))}
        </ol>
        <Button
          variant="ghost"
          size="sm"
          className="mt-2 self-start"
          disabled={steps.length >= 20}
          onClick={() => setSteps([...steps, newStep])}
        >
          <Plus aria-hidden /> Add a step
        </Button>
      </FieldGroup>
      <Field
        label="From a value of"
        name="value"
        optional
        help="In the workspace’s currency; others are converted."
      >
        <NumericInput value={value} currency={currency} step="0.01" onChange={setValue} />
      </Field>
      <Field
        label="From a risk of"
        name="risk"
        optional
        help="From 0 to 100. Contracts that the AI hasn’t read count as risky."
      >
        <NumericInput value={risk} onChange={setRisk} />
      </Field>
      <FieldGroup label="For these types; without any, for all">
        <div className="grid grid-cols-3 gap-2 max-sm:grid-cols-2">
          <CheckboxList options={types} value={contractTypesOf} onValueChange={setTypes} />
        </div>
      </FieldGroup>
    </FormDialog>
  )
}

/*
 * Lists the targets a workspace sets itself by month or quarter and edits them in a dialog. A goal
 * counts either money or plain things, and this decides how the target is written, which input is
 * shown and whether a currency is stored. List and dialog both go through the entries hook for
 * goals, the one to read and remove, the other to save.
 */
import { Plus, Target } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import type { Goal } from '#lib/deals/metrics.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { EntryRow } from './EntryRow.tsx'
import { SettingsEmptyState, SettingsSection } from './SettingsSection.tsx'
import { useEntries } from './useEntries.ts'

/**
 * The values are bound to the goal types, so a misspelt one fails to compile. The list looks its
 * row names up here and falls back to the raw type if there is none.
 */
const metrics: { value: Goal['type']; label: string }[] = [
  { value: 'revenue', label: 'Revenue' },
  { value: 'deals_closed', label: 'Deals closed' },
  { value: 'activities_logged', label: 'Activities done' },
  { value: 'emails_sent', label: 'E-mails sent' },
]
/**
 * The labels serve the picker as they are and the list in lower case, after the figure: a target
 * of 20 reads "20 each month". An unknown period adds no words.
 */
const spans = [
  { value: 'monthly', label: 'Each month' },
  { value: 'quarterly', label: 'Each quarter' },
]

export default function GoalsTab() {
  const { entries, remove } = useEntries('goals')
  // Holds the goal under edit, 'new' for an empty dialog, or undefined for none.
  const [edited, setEdited] = useState<Goal | 'new'>()
  // Writes revenue targets in the goal's own currency. The other targets are bare figures.
  const money = useMoney()
  return (
    <SettingsSection
      title="Goal Tracking"
      description="Set monthly or quarterly targets for revenue, deals closed, and activities logged"
      action={
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          Add goal
        </Button>
      }
    >
      {entries.length === 0 && (
        <SettingsEmptyState
          icon={Target}
          title="No goals configured yet"
          description="Add your first goal below to start tracking performance"
        />
      )}
      <ul className="divide-y">
        {entries.map((goal) => (
          <EntryRow
            key={goal.id}
            name={metrics.find(({ value }) => value === goal.type)?.label ?? goal.type}
            detail={`${goal.type === 'revenue' ? money(goal.target, goal.currency) : writeFigure(goal.target)} ${spans.find(({ value }) => value === goal.period)?.label.toLowerCase() ?? ''}`}
            onEdit={() => setEdited(goal)}
            onDelete={() => remove(goal)}
          />
        ))}
      </ul>
      {edited && (
        <GoalDialog
          goal={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </SettingsSection>
  )
}

/**
 * Creates a goal if none is given and changes the given one otherwise. The inputs are filled once,
 * at mounting.
 */
function GoalDialog({ goal, onClose }: { goal: Goal | undefined; onClose: () => void }) {
  const { settings } = useCrm()
  const { save } = useEntries('goals')
  const [type, setType] = useState(goal?.type ?? 'revenue')
  const [period, setPeriod] = useState(goal?.period ?? 'monthly')
  // Kept as text while it is typed, so the input can be empty. A new goal starts with '' and not
  // with 0.
  const [target, setTarget] = useState(String(goal?.target ?? ''))
  // A goal that has no currency, such as one for deals closed, starts with the currency from the
  // settings. This matters once its type is switched to revenue.
  const [currency, setCurrency] = useState(goal?.currency ?? settings.currency)
  // Follows the type as it is picked, so the currency picker comes and goes with it. The picked
  // currency survives switching away and back.
  const isMoney = type === 'revenue'
  return (
    <FormDialog
      size="sm"
      title={goal ? 'Edit goal' : 'New goal'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // Written as "not above zero" so that text which is no number is caught, too: it gives
        // NaN, and NaN > 0 is false, as NaN <= 0 would be. Empty text counts as 0 and is refused
        // like 0 and negative numbers.
        if (!(Number(target) > 0)) return { target: 'Enter what you want to reach.' }
        // Spreading false adds nothing, so a goal that does not count money is built without a
        // currency key, even if one was picked before. Revenue of "5000" gives the number 5000
        // with its currency.
        const wanted = { type, period, target: Number(target), ...(isMoney && { currency }) }
        // An edited goal keeps its id, and a new one gets a fresh one.
        await save(goal, { id: goal?.id ?? crypto.randomUUID(), ...wanted })
      }}
    >
      <Field label="What counts">
        <Select value={type} onValueChange={setType} options={metrics} />
      </Field>
      <Field label="How often">
        <Select value={period} onValueChange={setPeriod} options={spans} />
      </Field>
      <Field label="Target" name="target">
        <NumericInput
          currency={isMoney ? currency : undefined}
          value={target}
          onChange={setTarget}
          suffix={
            isMoney && (
              <CurrencyPicker variant="adornment" value={currency} onChange={setCurrency} />
            )
          }
        />
      </Field>
    </FormDialog>
  )
}

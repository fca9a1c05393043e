import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { CreditCategory, CreditMatrix } from '#lib/grants/creditMatrices.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { PercentInput } from '../PercentInput.tsx'
import { useCefConfig } from '../useCefConfig.ts'

interface CreditMatrixFormProps {
  schemeId: string
  matrix: CreditMatrix
  onDone: () => void
}

/** What each kind of contribution is worth in one scheme, and how much of it can count. */
export function CreditMatrixForm({ schemeId, matrix, onDone }: CreditMatrixFormProps) {
  const { companyId } = useEquity()
  const { saveMatrix, resetMatrix, isCustomized } = useCefConfig(companyId)
  const [draft, setDraft] = useState(matrix)
  const setCategory = (id: string, change: Partial<CreditCategory>) =>
    setDraft((before) => ({
      ...before,
      categories: before.categories.map((each) => (each.id === id ? { ...each, ...change } : each)),
    }))

  return (
    <Form
      className="flex-1"
      onSubmit={async () => {
        await saveMatrix(schemeId, draft)
        onDone()
      }}
    >
      <DialogBody className="gap-6 [&>*]:shrink-0">
        <div className="grid grid-cols-2 gap-4">
          <Field label="Scheme" className="col-span-2">
            <Input
              required
              value={draft.name}
              onValueChange={(name) => setDraft({ ...draft, name })}
            />
          </Field>
          <Field label="Most credits in all">
            <NumericInput
              value={String(draft.overallCap)}
              onChange={(text) => setDraft({ ...draft, overallCap: toNumber(text) })}
            />
          </Field>
          <Field label="A full score earns" help="Of the fully diluted shares.">
            <PercentInput
              value={draft.fullPct}
              onChange={(fullPct) => setDraft({ ...draft, fullPct })}
            />
          </Field>
        </div>
        {draft.categories.map(({ id, label, cap, activities }) => (
          <fieldset key={id} className="flex flex-col gap-2">
            <legend className="sr-only">{label}</legend>
            <div className="flex items-center gap-2">
              <Input
                aria-label="Category"
                className="flex-1 font-medium"
                value={label}
                onValueChange={(text) => setCategory(id, { label: text })}
              />
              <NumericInput
                aria-label={`Most credits for ${label}`}
                prefix="up to"
                className="w-28"
                value={String(cap)}
                onChange={(text) => setCategory(id, { cap: toNumber(text) })}
              />
              <span className="w-7" />
            </div>
            {activities.map((activity) => {
              const change = (values: Partial<typeof activity>) =>
                setCategory(id, {
                  activities: activities.map((each) =>
                    each.id === activity.id ? { ...each, ...values } : each,
                  ),
                })
              return (
                <div key={activity.id} className="flex items-center gap-2 pl-4">
                  <Input
                    aria-label="Contribution"
                    className="flex-1"
                    value={activity.label}
                    onValueChange={(text) => change({ label: text })}
                  />
                  <NumericInput
                    aria-label={`Credits for ${activity.label}`}
                    prefix="+"
                    suffix={activity.perUnit && `/${activity.perUnit}`}
                    className="w-28"
                    value={String(activity.credits)}
                    onChange={(text) => change({ credits: toNumber(text) })}
                  />
                  <IconButton
                    icon={X}
                    size="icon-sm"
                    label={`Remove ${activity.label}`}
                    onClick={() =>
                      setCategory(id, {
                        activities: activities.filter((each) => each.id !== activity.id),
                      })
                    }
                  />
                </div>
              )
            })}
            <Button
              variant="ghost"
              size="sm"
              className="ml-4 w-fit"
              onClick={() =>
                setCategory(id, {
                  activities: [...activities, { id: crypto.randomUUID(), label: '', credits: 1 }],
                })
              }
            >
              <Plus aria-hidden />
              Add contribution
            </Button>
          </fieldset>
        ))}
      </DialogBody>
      <DialogFooter>
        {isCustomized(schemeId) && (
          <Button
            variant="ghost"
            className="mr-auto"
            onClick={async () => {
              await resetMatrix(schemeId)
              onDone()
            }}
          >
            Use the standard scheme
          </Button>
        )}
        <Button variant="outline" onClick={onDone}>
          Cancel
        </Button>
        <Button type="submit">Save scheme</Button>
      </DialogFooter>
    </Form>
  )
}

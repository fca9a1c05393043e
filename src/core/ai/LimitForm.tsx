import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { Limit } from './suiteLimit.ts'

interface LimitFormProps {
  /** What it holds for, for screen readers. */
  label: string
  limit: Limit
  onSave: (limit: Limit) => Promise<unknown>
}

/** A monthly limit for one person. */
export function LimitForm({ label, limit, onSave }: LimitFormProps) {
  const [cap, setCap] = useState(String(limit.monthly_usd_cap))
  const [warn, setWarn] = useState(String(limit.soft_warn_pct))
  const [isHard, setHard] = useState(limit.hard_block)
  const isChanged =
    Number(cap) !== limit.monthly_usd_cap ||
    Number(warn) !== limit.soft_warn_pct ||
    isHard !== limit.hard_block

  const save = async () => {
    const errors = {
      cap: cap === '' ? 'Enter an amount. 0 allows no paid calls.' : undefined,
      warn: warn === '' || Number(warn) > 100 ? 'Enter a percentage up to 100.' : undefined,
    }
    if (errors.cap || errors.warn) return errors
    await onSave({
      monthly_usd_cap: Number(cap),
      soft_warn_pct: Number(warn),
      hard_block: isHard,
    })
  }
  return (
    <Form
      aria-label={label}
      onSubmit={save}
      data-dirty={isChanged ? '' : undefined}
      className="rounded-lg border bg-card p-4"
    >
      <div className="grid grid-cols-2 gap-4 max-sm:grid-cols-1">
        <Field name="cap" label="Monthly limit per person">
          <NumericInput name="cap" prefix="$" currency="USD" value={cap} onChange={setCap} />
        </Field>
        <Field name="warn" label="Warn from">
          <NumericInput name="warn" suffix="%" value={warn} onChange={setWarn} />
        </Field>
      </div>
      <Checkbox
        checked={isHard}
        onCheckedChange={setHard}
        label="Refuse further calls once the limit is reached"
      />
      <Button type="submit" disabled={!isChanged} className="self-start">
        Save limit
      </Button>
    </Form>
  )
}

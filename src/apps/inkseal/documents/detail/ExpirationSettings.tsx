import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { addDays, type Day, dayOf, localToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { type DocumentRow, documentRecords, hasEnded } from '../../records/documents.ts'

const spans = [7, 14, 30, 60, 90]

/** The last moment of a day where the sender is. */
const endOf = (day: Day) => new Date(`${day}T23:59:59`).toISOString()

/** Until when signers can sign. */
export function ExpirationSettings({
  agreement: { id, status, expires_at },
}: {
  agreement: Pick<DocumentRow, 'id' | 'status' | 'expires_at'>
}) {
  const stored = expires_at && dayOf(new Date(expires_at))
  const today = localToday()
  const [day, setDay] = useState<Day | null>(stored)
  const isOver = status === 'expired'
  if (hasEnded(status) && !isOver) {
    return <Notice>This agreement is closed, so nothing expires any more.</Notice>
  }
  const save = async () => {
    await documentRecords.update({ id, expires_at: day && endOf(day) })
    toast.success(
      isOver
        ? 'It can be signed again, and the signers hear of it'
        : day
          ? 'Expiry saved'
          : 'It no longer expires',
    )
  }
  return (
    <Form onSubmit={save} className="max-w-md">
      {isOver && (
        <Notice tone="warning" title="The time to sign has run out">
          With a later day it can be signed again. What was signed so far still counts.
        </Notice>
      )}
      <Field label="Last day to sign" name="day" optional help="Without one it never expires.">
        <DatePicker value={day} onValueChange={setDay} min={today} />
      </Field>
      <div className="flex flex-wrap gap-1.5">
        {spans.map((days) => (
          <Button
            key={days}
            variant="outline"
            size="sm"
            aria-pressed={day === addDays(today, days)}
            onClick={() => setDay(addDays(today, days))}
          >
            {plural(days, 'day')}
          </Button>
        ))}
        <Button variant="outline" size="sm" aria-pressed={!day} onClick={() => setDay(null)}>
          Never
        </Button>
      </div>
      <Button type="submit" disabled={day === stored} className="self-start">
        Save
      </Button>
    </Form>
  )
}

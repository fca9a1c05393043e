import { Plane, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { Day } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { useDaymark } from '../parts/useDaymark.ts'
import { countBookings } from '../records/bookings.ts'
import { absences } from '../records/ownHours.ts'

export function OutOfOfficeCard() {
  const { userId } = useDaymark()
  const { day } = useNotation()
  const { query } = absences.useList(userId)
  const [isAdding, setAdding] = useState(false)
  return (
    <Section
      title="Out of office"
      description="Block bookings while you're away. These dates won't be offered on your booking page."
      actions={
        <Button variant="outline" onClick={() => setAdding(true)}>
          <Plus aria-hidden /> Add
        </Button>
      }
    >
      <QueryView
        query={query}
        failure="Your absences could not be loaded."
        isEmpty={(rows) => rows.length === 0}
        empty={
          <EmptyHint
            icon={Plane}
            title="No out-of-office periods."
            hint="You can be booked on all your days."
          />
        }
      >
        {(rows) => (
          <ul className="divide-y rounded-lg border bg-card">
            {rows.map(({ id, start_date, end_date, reason }) => (
              <li key={id} className="flex min-h-12 items-center gap-3 px-4 py-2">
                <div className="min-w-0 flex-1">
                  <p>
                    {day(start_date)} – {day(end_date)}
                  </p>
                  {reason && <p className="truncate text-muted-foreground text-xs">{reason}</p>}
                </div>
                <IconButton icon={X} label="Remove" onClick={() => void absences.remove(id)} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {isAdding && <NewAbsence onClose={() => setAdding(false)} />}
    </Section>
  )
}

function NewAbsence({ onClose }: { onClose: () => void }) {
  const { workspaceId } = useDaymark()
  const { open } = useFrame()
  const [from, setFrom] = useState<Day | null>(null)
  const [to, setTo] = useState<Day | null>(null)
  const [reason, setReason] = useState('')
  return (
    <FormDialog
      title="Add out-of-office"
      submitLabel="Add"
      size="sm"
      canSubmit={Boolean(from && to)}
      onClose={onClose}
      onSubmit={async () => {
        if (!from || !to) return
        if (to < from) return { to: 'It ends before it begins.' }
        await absences.add({
          start_date: from,
          end_date: to,
          reason: reason.trim() || null,
          workspace_id: workspaceId ?? null,
        })
        const left = await countBookings(from, to)
        if (left > 0) {
          toast.warning(`${plural(left, 'booking')} in these days`, {
            description:
              'Guests who have booked already still come. Move or cancel what you can’t keep.',
            action: { label: 'Look at them', onClick: () => open('bookings') },
          })
        }
      }}
    >
      <Field label="From" name="from">
        <DatePicker value={from} onValueChange={setFrom} />
      </Field>
      <Field label="To" name="to">
        <DatePicker value={to} min={from ?? undefined} onValueChange={setTo} />
      </Field>
      <Field label="Reason (optional)" help="Only you see it.">
        <Input
          maxLength={500}
          placeholder="e.g. Vacation"
          value={reason}
          onValueChange={setReason}
        />
      </Field>
    </FormDialog>
  )
}

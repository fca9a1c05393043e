/*
 * Walks a host through four steps and then a closing screen with the booking link. The caller
 * passes in what useDaymarkOnboarding returns, and the number of the current step picks the
 * screen. A step with something to save writes it to its own record first (booking name, hours or
 * event type) and then calls nextStep with a short note of the outcome, which moves the host on.
 * The onboarding state thus holds progress and notes, while the records themselves live elsewhere.
 */
import { useQuery } from '@tanstack/react-query'
import { Check } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { RadioGroup } from '#core/ui/RadioGroup.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { hourPresets } from '../availability/WeeklyAvailabilityEditor.tsx'
import { beginConnecting, useFinishedConnecting } from '../integrations/useConnecting.ts'
import { BookingNameField, useNameState } from '../parts/BookingNameField.tsx'
import { saveBookingName } from '../parts/bookingName.ts'
import { bookingLink, useBookingName, useDaymark } from '../parts/useDaymark.ts'
import { eventTypes } from '../records/eventTypes.ts'
import { hoursOf, saveHours } from '../records/ownHours.ts'
import { connections } from '../records/preferences.ts'
import type { useDaymarkOnboarding } from './useDaymarkOnboarding.ts'

/**
 * Derived from the hook, so a changed action or state field there is checked against the screens
 * here by the type checker.
 */
type Steps = ReturnType<typeof useDaymarkOnboarding>

/**
 * Must keep the order and length of the screens in Onboarding, since both are indexed by
 * currentStep. The labels also serve as React keys, so no two may be the same.
 */
const steps = [
  { label: 'Your link' },
  { label: 'Your hours' },
  { label: 'First event type' },
  { label: 'Your calendar' },
]

/** Four steps, after which customers can book. */
export function Onboarding(props: Steps) {
  const { state, completeOnboarding, prevStep } = props
  // Steps 0 to 3 find their screen in the array. After the fourth step currentStep is 4, the
  // lookup gives undefined, and Done is shown.
  const Screen = [LinkStep, HoursStep, TypeStep, CalendarStep][state.currentStep] ?? Done
  return (
    <div className="mx-auto flex w-full max-w-xl flex-col gap-6 py-6">
      <OnboardingStepper currentStep={state.currentStep} />
      <Card className="flex flex-col gap-5 p-6">
        <Screen {...props} />
      </Card>
      <div className="flex justify-between">
        <Button variant="ghost" disabled={state.currentStep === 0} onClick={prevStep}>
          Back
        </Button>
        <Button variant="ghost" onClick={completeOnboarding}>
          Do this later
        </Button>
      </div>
    </div>
  )
}

/**
 * Compares each position with currentStep: lower ones are done, the equal one is current, higher
 * ones are still to come. With currentStep 2, the first two show a check, the third is enlarged
 * and shows 3, and the fourth is grey. On the closing screen currentStep is 4, so all four are
 * checked and none carries aria-current.
 */
function OnboardingStepper({ currentStep }: { currentStep: number }) {
  return (
    <ol className="flex items-start">
      {steps.map(({ label }, i) => {
        // The connecting line belongs to the step on its left. It starts at that step's centre and
        // is as wide as the step, so it ends at the centre of the next one, and it fills once the
        // left step is done. The last step has none.
        const isDone = i < currentStep
        const isReached = i <= currentStep
        return (
          <li
            key={label}
            aria-current={i === currentStep ? 'step' : undefined}
            className="relative flex flex-1 flex-col items-center gap-1.5"
          >
            {i < steps.length - 1 && (
              <span aria-hidden className="absolute top-3.5 left-1/2 h-0.5 w-full bg-border">
                <span
                  className={cn(
                    'block h-full bg-primary transition-[width] duration-200',
                    isDone ? 'w-full' : 'w-0',
                  )}
                />
              </span>
            )}
            <span
              className={cn(
                'z-1 grid size-7 place-items-center rounded-full font-medium text-xs transition-transform',
                isReached ? 'bg-primary-fill text-white' : 'bg-accent text-muted-foreground',
                i === currentStep && 'scale-115',
              )}
            >
              {isDone ? <Check aria-label="Done" className="size-4" /> : i + 1}
            </span>
            <span
              className={cn(
                'text-center text-xs',
                isReached ? 'text-foreground' : 'text-muted-foreground',
              )}
            >
              {label}
            </span>
          </li>
        )
      })}
    </ol>
  )
}

const Heading = ({ title, children }: { title: string; children: string }) => (
  <div>
    <h2 className="font-semibold text-lg">{title}</h2>
    <p className="text-muted-foreground">{children}</p>
  </div>
)

/**
 * Suggests a name, lets useNameState judge it, and saves it before moving on. Continue stays
 * disabled until isFree is exactly true, so an answer that is still unknown blocks it too.
 */
function LinkStep({ nextStep }: Steps) {
  const { userId, email } = useDaymark()
  const current = useBookingName() ?? undefined
  const [typed, setTyped] = useState<string>()
  const name =
    typed ?? current ?? (email?.split('@')[0] ?? '').toLowerCase().replace(/[^a-z0-9-]/g, '')
  const state = useNameState(name, current)
  return (
    <Form
      onSubmit={async () => {
        if (!userId) return
        // An unchanged name needs no write. The save is awaited before nextStep, so if it fails
        // the host stays on this step.
        if (name !== current) await saveBookingName(userId, name)
        nextStep({ username: name })
      }}
    >
      <Heading title="Choose your link">
        Customers open it and take an hour that suits you both.
      </Heading>
      <BookingNameField value={name} state={state} onChange={setTyped} />
      <Button type="submit" disabled={state.isFree !== true} className="self-end">
        Continue
      </Button>
    </Form>
  )
}

/**
 * Offers the presets, and the saved hours as well where there are some. Those are preselected, so
 * that pressing Continue without a choice changes nothing for a host who has set hours before.
 */
function HoursStep({ nextStep }: Steps) {
  const { userId } = useDaymark()
  const { data: hours, isPending } = useQuery(hoursOf(userId, null))
  const [chosen, setChosen] = useState<string>()
  // 'own' shares one list of values with the preset keys, so no preset may use it as its key.
  const options = [
    ...(hours ? [{ value: 'own', label: 'Keep the hours that you have saved' }] : []),
    ...hourPresets.map(({ key, label }) => ({ value: key, label })),
  ]
  // Derived on each render and not kept in state, because the hours arrive after the first render:
  // the default moves from 'office' to 'own' when they do, unless the host has already chosen.
  const preset = chosen ?? (hours ? 'own' : 'office')
  return (
    <Form
      onSubmit={async () => {
        // 'own' is looked up like the others and finds no preset, so nothing is written and the
        // saved hours stay as they are.
        const found = hourPresets.find(({ key }) => key === preset)
        if (found) await saveHours(found.week, null)
        nextStep({ availabilityPreset: preset })
      }}
    >
      <Heading title="When can you be booked?">
        To the minute, you set it later under Availability.
      </Heading>
      <RadioGroup
        aria-label="Hours"
        value={preset}
        onValueChange={(value) => setChosen(String(value))}
        options={options}
      />
      {/* Hours that are still on their way would be written over. */}
      <Button type="submit" disabled={isPending} className="self-end">
        Continue
      </Button>
    </Form>
  )
}

/**
 * Has two faces: a plain Continue for whoever already has an event type or may not edit, and
 * otherwise a form that creates the first one. The hooks stand above the early return because
 * React needs them to run in the same order on every render.
 */
function TypeStep({ nextStep }: Steps) {
  const { workspaceId, userId, canEdit } = useDaymark()
  const { rows } = eventTypes.useList(workspaceId)
  // Event types made by other members of the workspace don't count, only those that this user
  // created.
  const hasOwn = rows.some(({ created_by }) => created_by === userId)
  const [title, setTitle] = useState('Introduction')
  const [minutes, setMinutes] = useState('30')
  // Somebody who can't edit may still go on. Then hasOwn is false, and meetingTypeCreated records
  // that no type was made.
  if (hasOwn || !canEdit) {
    return (
      <>
        <Heading title="First event type">
          {hasOwn
            ? 'You have one already.'
            : 'Editors of this workspace make them. You can be a host of theirs.'}
        </Heading>
        <Button className="self-end" onClick={() => nextStep({ meetingTypeCreated: hasOwn })}>
          Continue
        </Button>
      </>
    )
  }
  return (
    <Form
      onSubmit={async () => {
        // The error is returned under the name of the Field it belongs to, "title". Returning here
        // also skips the insert, so a name of blanks alone never gets through.
        if (!title.trim()) return { title: 'Give it a name that guests understand.' }
        if (!workspaceId) return
        // The segmented control works with text, so "30" becomes the number 30 only here. The
        // insert is awaited, so a failure leaves the host on this step with the form still filled
        // in.
        await eventTypes.add({
          workspace_id: workspaceId,
          title: title.trim(),
          duration_minutes: Number(minutes),
        })
        nextStep({ meetingTypeCreated: true })
      }}
    >
      <Heading title="What can people book?">You can have as many as you like.</Heading>
      <Field label="Name" name="title">
        <Input dir="auto" maxLength={200} value={title} onValueChange={setTitle} />
      </Field>
      <Field label="Length">
        <SegmentedControl
          label="Length"
          options={['15', '30', '45', '60'].map((value) => ({ value, label: `${value} min` }))}
          value={minutes}
          onValueChange={setMinutes}
        />
      </Field>
      <Button type="submit" className="self-end">
        Continue
      </Button>
    </Form>
  )
}

/**
 * This step is optional: Continue works without a connection too, and calendarConnected notes
 * which way it went.
 */
function CalendarStep({ nextStep }: Steps) {
  useFinishedConnecting()
  const { userId } = useDaymark()
  const { rows } = connections.useList(userId)
  // A connection counts only if it includes a calendar, so one made for something else still
  // leaves both buttons on offer.
  const isConnected = rows.some(({ has_calendar }) => has_calendar)
  return (
    <>
      <Heading title="Do you have another calendar?">
        Then nobody books you while you are busy there. We keep the hours alone, never what they are
        for.
      </Heading>
      {isConnected ? (
        <Notice tone="success">It is connected.</Notice>
      ) : (
        <div className="flex gap-2">
          <Button variant="outline" onClick={() => beginConnecting('google')}>
            Google Calendar
          </Button>
          <Button variant="outline" onClick={() => beginConnecting('microsoft')}>
            Microsoft Outlook
          </Button>
        </div>
      )}
      <Button className="self-end" onClick={() => nextStep({ calendarConnected: isConnected })}>
        Continue
      </Button>
    </>
  )
}

/**
 * Calling completeOnboarding here marks the steps as completed; reaching this screen alone
 * doesn't. While the name is missing, the link is left out.
 */
function Done({ completeOnboarding }: Steps) {
  const name = useBookingName()
  return (
    <>
      <Heading title="You can be booked">Send people your link, or put it on your website.</Heading>
      {name && (
        <p className="wrap-anywhere rounded-md bg-muted px-3 py-2 font-mono text-xs">
          {bookingLink(name)}
        </p>
      )}
      <Button className="self-end" onClick={completeOnboarding}>
        Open Daymark
      </Button>
    </>
  )
}

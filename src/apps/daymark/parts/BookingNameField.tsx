/*
 * Provides the field for a booking name and the check whether that name can be had. `useNameState`
 * judges the typed name, and its caller passes the result on to BookingNameField, which turns it
 * into a spinner, a mark or an error. The form around them can therefore base its submit button on
 * the very state that the field shows.
 */
import { useQuery } from '@tanstack/react-query'
import { Check, X } from 'lucide-react'
import { callDatabase } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { cleanName, isValidName } from './bookingName.ts'

/**
 * Each name has its own cache entry, but one that is stale at once: a name typed again is asked
 * about again, as somebody may have taken it meanwhile.
 */
const freeName = (name: string, isAsked: boolean) =>
  tableQuery({
    key: ['booking-name-free', name],
    tables: ['profiles'],
    enabled: isAsked,
    staleTime: 0,
    read: () => callDatabase('is_booking_name_free', { p_name: name }),
  })

/** Whether a name can be taken: asked once somebody has stopped typing, and never for their own. */
export function useNameState(name: string, current: string | undefined) {
  // Follows `name` with a delay of 500 ms; while the two differ, somebody is still typing.
  const settled = useSettled(name, 500)
  const isValid = isValidName(name)
  const isOwn = name === current
  const { data, isFetching } = useQuery(freeName(settled, isValid && !isOwn && settled === name))
  // Undefined stands for "not known yet". The answer belongs to the settled name, so it is held
  // back while the typed one differs or a request runs; otherwise the mark of "anna" could show
  // beside "annab".
  const isFree = isOwn || (settled === name && !isFetching ? data : undefined)
  return {
    isValid,
    isChecking: isValid && !isOwn && (settled !== name || isFetching),
    isFree: isValid ? isFree : undefined,
  }
}

interface BookingNameFieldProps {
  value: string
  state: ReturnType<typeof useNameState>
  onChange: (name: string) => void
}

/**
 * What is typed is cleaned before the parent hears of it: "Ann Lee" arrives as "annlee". Only
 * `isFree === false` counts as taken, as undefined is no answer yet.
 */
export function BookingNameField({ value, state, onChange }: BookingNameFieldProps) {
  const { isValid, isChecking, isFree } = state
  return (
    <>
      <Field
        label="Username"
        name="username"
        help="Only lowercase letters, numbers, and hyphens. Min 3 characters."
        error={isFree === false && 'This username is already taken. Please choose another.'}
      >
        <div className="relative">
          <Input
            maxLength={60}
            placeholder="johndoe"
            autoComplete="off"
            value={value}
            onValueChange={(typed) => onChange(cleanName(typed))}
          />
          <span className="absolute inset-y-0 right-2 flex items-center">
            {isChecking && <Spinner />}
            {isFree && <Check aria-label="Available" className="size-4 text-success" />}
            {isFree === false && <X aria-label="Taken" className="size-4 text-destructive" />}
          </span>
        </div>
      </Field>
      {isValid && (
        <div className="rounded-md bg-muted px-3 py-2">
          <p className="text-muted-foreground text-xs">Your booking URL:</p>
          <p className="wrap-anywhere font-mono text-xs">{publicLink(`/book/${value}`)}</p>
        </div>
      )}
    </>
  )
}

import { useState } from 'react'

/**
 * What a form holds: what somebody entered, and for the rest what it begins with. That may still be on its way while they
 * write, as the next free number is where its dialog opens before the list.
 */
export function useFormValues<Values extends object>(begun: Values) {
  const [entered, setEntered] = useState<Partial<Values>>({})
  const set = (change: Partial<Values>) => setEntered((now) => ({ ...now, ...change }))
  return [{ ...begun, ...entered }, set] as const
}

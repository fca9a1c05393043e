import { createContext, useContext, useEffect, useEffectEvent, useState } from 'react'
import { isWork } from './useBusy.ts'

type LookUp = () => PromiseLike<unknown> | undefined

/** The fields of a form that look up what is typed into them. */
export const LookUpContext = createContext<Set<LookUp> | undefined>(undefined)

/**
 * For a field that looks up what is typed. Whoever types and sends at once is faster than its list, so the form first has the
 * field say what was meant: `settle` gives nothing where that is clear, and throws where only the user can tell.
 */
export function useLookUp(settle: LookUp) {
  const fields = useContext(LookUpContext)
  const latest = useEffectEvent(settle)
  useEffect(() => {
    const own = () => latest()
    fields?.add(own)
    return () => void fields?.delete(own)
  }, [fields])
}

/** Does the work of a form with what its fields have looked up, where any still has to. */
export function useAfterLookUp<Args extends unknown[], Result>(
  work: (...args: Args) => Result | Promise<Result>,
): [fields: Set<LookUp>, run: (...args: Args) => Promise<Result>] {
  const [fields] = useState(() => new Set<LookUp>())
  const [due, setDue] = useState<{ begin: () => void }>()
  const latest = useEffectEvent(work)
  // By then the form has been drawn with what was found.
  useEffect(() => due?.begin(), [due])
  const run = async (...args: Args): Promise<Result> => {
    const lookUps = [...fields].map((settle) => settle()).filter(isWork)
    if (lookUps.length === 0) return await work(...args)
    await Promise.all(lookUps)
    return new Promise((done, fail) =>
      setDue({ begin: () => void (async () => await latest(...args))().then(done, fail) }),
    )
  }
  return [fields, run]
}

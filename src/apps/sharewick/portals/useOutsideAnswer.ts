import { useCallback, useEffect, useState } from 'react'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import type { EdgeFunctions } from '#lib/functions.generated.ts'

/** What a page shows that opens by a link: the answer of a function to the one thing that its address says. */
export function useOutsideAnswer<Answer>(
  name: keyof EdgeFunctions,
  field: string,
  value: string | undefined,
) {
  const [answer, setAnswer] = useState<Answer>()
  /** A final one says why; asking again would bring the same. */
  const [failure, setFailure] = useState<{ text: string; isFinal: boolean }>()
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      setAnswer(await callOutside(name, { body: { [field]: value } }))
    } catch (error) {
      const isAnswer = error instanceof PortalHttpError
      setFailure({
        text: isAnswer ? error.message : 'Check your connection and try again.',
        isFinal: isAnswer && error.status < 500,
      })
    }
  }, [name, field, value])
  useEffect(() => void load(), [load])
  return { answer, failure, load }
}

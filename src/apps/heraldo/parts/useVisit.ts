/*
 * Asks heraldo-visit when mounted and whenever the contents of asked change.
 */
import { useCallback, useEffect, useState } from 'react'
import { callOutside } from '#core/outside/callOutside.ts'

/** What a visitor's page is made of, asked for once. */
export function useVisit<Answer>(asked: object) {
  const [answer, setAnswer] = useState<Answer>()
  const [failure, setFailure] = useState<string>()
  // Compared as text, since an equal object made anew on each render would otherwise ask again and
  // again.
  const text = JSON.stringify(asked)
  const retry = useCallback(() => {
    setFailure(undefined)
    callOutside<Answer>('heraldo-visit', { body: JSON.parse(text) }).then(
      setAnswer,
      (error: Error) => setFailure(error.message),
    )
  }, [text])
  useEffect(retry, [retry])
  return { answer, failure, retry }
}
